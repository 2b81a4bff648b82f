import type { Failure } from '../../shared/messages';
import { normalizePinBounds, PIN_MAX, PIN_MIN, type PinBounds } from '../../shared/pin-bounds';
import { quietly } from '../../shared/quietly';
import { type Fields, fieldsOf, numberOf, textOf } from '../../shared/records';
import { localArea, storageSet, storedRecord } from '../../shared/storage';
import { ownerCall } from '../badge';
import type { HostInfo } from '../host-update/host-records';
import { cacheHostStatus } from '../host-update/host-state';
import { neighbours } from '../neighbours';
import { certificateBlock, certTaxIdFromStatus, isCertificatePresent, taxDigits } from './certificate';
import { callNative, isNativeSigningActive, type NativeResult } from './client';

/** What the pages show of the application and the token; never more of the tax id than its end. */
export interface TokenStatus {
  ok: boolean;
  /** Present only when the application did not answer. */
  error?: string;
  summary: string;
  pin_saved?: boolean;
  host?: HostInfo;
  /** From here on present only while a token is plugged in. */
  company?: string;
  tax_last3?: string;
  not_after?: string;
  tries_left?: number | null;
  cert_sha256?: string;
  min_pin_len?: number;
  max_pin_len?: number;
  /** Answered from memory because a signature is being made. */
  cached?: true;
  busy?: true;
}

/** The last status that showed a token. */
export const KEY_TOKEN_STATUS = 'quorvalen_token_status';

export interface ForgetPinReply {
  ok: boolean;
  error: string;
  pin_saved: boolean;
}

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_TOKEN_STATUS]: TokenStatus & { at: number };
  }
}

const SHORT_TIMEOUT_MS = 15_000;
const NO_READER = 'القارئ غير متصل';

let running: Promise<TokenStatus> | null = null;
let lastStatus: TokenStatus | null = null;
/** Undefined until this worker has read a token; null when the token states no lengths. */
let bounds: PinBounds | null | undefined;

/** Requests that arrive while one is running share its answer. */
export function runStatus(): Promise<TokenStatus> {
  running ??= readStatus().finally(() => {
    running = null;
  });
  return running;
}

async function readStatus(): Promise<TokenStatus> {
  if (isNativeSigningActive()) return statusWhileSigning();
  const result = await askStatus();
  const status = statusOf(result);
  const wasMissing = lastStatus !== null && !lastStatus.cert_sha256;
  lastStatus = status;
  if (status.ok && status.cert_sha256) {
    const known = await storedRecord(KEY_TOKEN_STATUS).catch(() => undefined);
    storageSet(localArea(), { [KEY_TOKEN_STATUS]: { ...status, at: Date.now() } }).catch(() => undefined);
    // Whoever plugs in the right one with the page open sees his invoices go on.
    const isNew = wasMissing || known?.cert_sha256 !== status.cert_sha256;
    if (isNew && (await ownerCall())) quietly(neighbours.runner.feed);
  }
  return status;
}

/** The token is not disturbed while it signs. */
async function statusWhileSigning(): Promise<TokenStatus> {
  if (!lastStatus?.cert_sha256) lastStatus = (await storedRecord(KEY_TOKEN_STATUS)) ?? lastStatus;
  if (lastStatus?.cert_sha256) return { ...lastStatus, cached: true, busy: true };
  return { ok: true, busy: true, summary: 'جاري التوقيع…' };
}

/** Asks the application for its status and keeps what it says about itself and about PIN lengths. */
export async function askStatus(timeoutMs?: number): Promise<NativeResult> {
  const result = await callNative({ cmd: 'status' }, timeoutMs);
  if (!result.ok) return result;
  const { host } = fieldsOf(result.response);
  if (host) await cacheHostStatus(host).catch(() => undefined);
  const block = certificateBlock(result.response);
  if (isCertificatePresent(block)) bounds = normalizePinBounds(block);
  return result;
}

function statusOf(result: NativeResult): TokenStatus {
  if (!result.ok) {
    const missing = result.error === 'HOST_NOT_INSTALLED';
    return {
      ok: false,
      error: result.error,
      summary: missing ? 'تطبيق التوقيع غير مثبّت على الجهاز' : NO_READER,
    };
  }
  const answer = fieldsOf(result.response);
  const block = certificateBlock(answer);
  return {
    ok: Boolean(answer.ok),
    summary: NO_READER,
    pin_saved: answer.pin_saved === true,
    ...(answer.host ? { host: fieldsOf(answer.host) } : {}),
    ...(isCertificatePresent(block) && tokenFields(block)),
  };
}

function tokenFields(block: Fields) {
  const company = textOf(block.organization).trim();
  const taxEnd = taxDigits(block).slice(-3);
  const notAfter = textOf(block.not_after);
  const fingerprint = textOf(block.cert_sha256).toLowerCase();
  const lengths = normalizePinBounds(block);

  const parts = [company, taxEnd && `رقم ضريبي ***${taxEnd}`, notAfter && `تنتهي ${notAfter}`];
  const tries = block.tries_left == null ? '' : ` · محاولات ${block.tries_left}`;
  return {
    summary: `الفلاشة: ${parts.filter(Boolean).join(' — ') || 'موجودة'}${tries}`,
    company,
    tax_last3: taxEnd,
    not_after: notAfter,
    tries_left: numberOf(block.tries_left),
    cert_sha256: /^[0-9a-f]{64}$/.test(fingerprint) ? fingerprint : '',
    ...(lengths && { min_pin_len: lengths.min, max_pin_len: lengths.max }),
  };
}

/** The PIN lengths of the token that was read last, also by an earlier worker. */
export async function tokenPinBounds(): Promise<PinBounds> {
  const known = bounds === undefined ? normalizePinBounds(await storedRecord(KEY_TOKEN_STATUS)) : bounds;
  return known ?? { min: PIN_MIN, max: PIN_MAX };
}

/** The tax id on the plugged-in token's certificate; also asked while a signature is being made. */
export async function readCertTaxId(): Promise<{ ok: true; tax: string } | Failure> {
  const result = await askStatus(SHORT_TIMEOUT_MS);
  if (!result.ok) return { ok: false, error: result.error };
  const answer = fieldsOf(result.response);
  if (answer.ok !== true) return { ok: false, error: textOf(answer.error) || 'TOKEN_NOT_READY' };
  const tax = certTaxIdFromStatus(answer);
  return tax ? { ok: true, tax } : { ok: false, error: 'CERT_TAX_ID_UNREADABLE' };
}

/** Has the application delete the PIN that it keeps for the plugged-in token. */
export async function forgetSavedPin(): Promise<ForgetPinReply> {
  const result = await callNative({ cmd: 'forget_pin' }, SHORT_TIMEOUT_MS);
  if (!result.ok) return { ok: false, error: result.error, pin_saved: false };
  const answer = fieldsOf(result.response);
  const ok = answer.ok === true;
  return {
    ok,
    error: ok ? '' : textOf(answer.error) || 'FORGET_FAILED',
    pin_saved: answer.pin_saved === true,
  };
}
