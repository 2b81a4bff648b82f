import { KEY_CONSENT } from '../../core/account/consent';
import { hostUpdateApplyIfStaged } from '../../core/host-update/apply';
import { readHostState } from '../../core/host-update/host-state';
import type { RunTrigger } from '../../core/neighbours';
import { isGone } from '../../core/sign-gate/application';
import { KEY_HALTED } from '../../core/sign-gate/halt';
import { certTaxIdFromStatus } from '../../core/signing-app/certificate';
import { askStatus, readCertTaxId } from '../../core/signing-app/token-status';
import { loggedInTab } from '../../portal/calls/portal-tabs';
import type { InvoiceQueue } from '../../queue/invoice-queue';
import { isRecent } from '../../shared/recent';
import { storedRecord } from '../../shared/storage';
import type { RunRecord } from '../../submissions/records';
import { endBlock, getRun, setRun } from '../../submissions/run-record';
import { ignoreStop, RunStop, stopRun } from '../../submissions/stop';
import { findInRecent } from '../portal/copies';
import { isEmpty } from '../work';
import { LONGEST_BACKOFF_MS } from './apply-stop';
import { readQueue } from './queue-work';
import { haltStop } from './sign-stop';
import { tokenFault } from './signer';
import { updateStop } from './update-stop';

const STATUS_TIMEOUT_MS = 15_000;
/** They are in the way of what has to be signed, and of nothing else. */
const OF_SIGNING = [
  ...['TOKEN_TIMEOUT', 'TOKEN_SIGNS_NOTHING', 'TAX_MISMATCH', 'CERT_EXPIRED', 'TOKEN_LOCKED'],
  ...['HOST_NOT_INSTALLED', 'HOST_SILENT'],
];
const ENDED_BY_APPROVING = [
  ...['LOGIN_TIMEOUT', 'TOKEN_TIMEOUT', 'TOKEN_SIGNS_NOTHING', 'ERROR_LIMIT'],
  ...['POS_NOT_CONFIGURED', 'RECEIPT_CHAIN_REFUSED'],
];
const OWNERS: readonly RunTrigger[] = ['manual', 'approve', 'pin'];

/** Whether the run may look for work at all. False leaves everything as it is; a new reason to stop is thrown. */
export async function mayRun(queue: InvoiceQueue, trigger: RunTrigger): Promise<boolean> {
  if ((await storedRecord(KEY_CONSENT))?.agreed !== true)
    throw new RunStop('blocked', 'CONSENT_REQUIRED', 'لازم توافق على شروط الخصوصية الأول.');
  const halt = await storedRecord(KEY_HALTED);
  if (halt) throw haltStop(halt.pin_forgotten === true);

  const run = await getRun();
  if (run.phase === 'waiting_pin' && !OWNERS.includes(trigger)) return false;
  // Every half a minute it only matters who is logged in.
  if (run.code === 'OTHER_COMPANY' && trigger === 'tick' && (await isLoggedInAs(run.taxRin))) return false;
  if (run.phase === 'error' && trigger !== 'manual' && isBackingOff(run)) return false;
  if (trigger === 'manual' && (run.errorCount || run.retryAfter))
    await setRun({ errorCount: 0, retryAfter: 0 });
  if (run.phase === 'blocked') {
    if (await mayLeaveBlock(queue, run, trigger)) await endBlock();
    else if (!OF_SIGNING.includes(run.code ?? '') || !(await hasOtherWork(queue))) return false;
  }
  if (run.phase === 'halted') await endBlock();
  if (run.phase === 'updating') await endUpdateWait();
  await installRequiredUpdate();
  return true;
}

async function isLoggedInAs(taxRin: string | undefined): Promise<boolean> {
  return (await loggedInTab())?.session.taxRin === taxRin;
}

/** An end that is further away than any was set by a clock that has been set back since. */
function isBackingOff({ retryAfter = 0 }: RunRecord): boolean {
  return Date.now() < retryAfter && isRecent(retryAfter, LONGEST_BACKOFF_MS + 1);
}

/** A timer never tries again what blocked the run, unless that is over. */
async function mayLeaveBlock(queue: InvoiceQueue, run: RunRecord, trigger: RunTrigger): Promise<boolean> {
  const { code = '', held = [] } = run;
  if (code === 'CONSENT_REQUIRED' || trigger === 'manual') return true;
  if (trigger === 'approve' && ENDED_BY_APPROVING.includes(code)) return true;
  if (await IS_OVER[code]?.(queue, run)) return true;
  const isForWork = code === 'LOGIN_TIMEOUT' || OF_SIGNING.includes(code);
  return isForWork && held.length === 0 && isEmpty(await readQueue(queue));
}

type Look = (queue: InvoiceQueue, run: RunRecord) => Promise<boolean>;

const doesApplicationAnswer: Look = async () => (await askStatus(STATUS_TIMEOUT_MS)).ok;
/** Only the receipts need the owner's point-of-sale device. */
const hasInvoices: Look = async (queue) => (await readQueue(queue)).candidates.length > 0;

const IS_OVER: Readonly<Record<string, Look>> = {
  LOGIN_TIMEOUT: async () => Boolean(await loggedInTab()),
  HOST_NOT_INSTALLED: doesApplicationAnswer,
  HOST_SILENT: doesApplicationAnswer,
  TOKEN_TIMEOUT: async () => (await readCertTaxId()).ok,
  // It would only go on so, unless it is plugged in anew.
  TOKEN_SIGNS_NOTHING: async () => !(await readCertTaxId()).ok,
  CERT_EXPIRED: isTokenSound,
  TOKEN_LOCKED: isTokenSound,
  TAX_MISMATCH: isOneCompany,
  ERROR_LIMIT: hasOneTurnedUp,
  POS_NOT_CONFIGURED: hasInvoices,
  RECEIPT_CHAIN_REFUSED: hasInvoices,
};

/** Receipts, and what earlier runs left open, need no token. */
async function hasOtherWork(queue: InvoiceQueue): Promise<boolean> {
  return !isEmpty({ ...(await readQueue(queue)), candidates: [] });
}

/** It was mended, or is another one. */
async function isTokenSound(): Promise<boolean> {
  const status = await askStatus(STATUS_TIMEOUT_MS);
  return status.ok && certTaxIdFromStatus(status.response) !== '' && !tokenFault(status.response);
}

/** The token and the portal login are of the same one; a closed portal counts as it was. */
async function isOneCompany(_queue: InvoiceQueue, { taxRin }: RunRecord): Promise<boolean> {
  const certificate = await readCertTaxId();
  return certificate.ok && certificate.tax === ((await loggedInTab())?.session.taxRin ?? taxRin);
}

/** The portal has an invoice for which it gave no answer: only its answers were missing, and it takes more. */
async function hasOneTurnedUp(queue: InvoiceQueue): Promise<boolean> {
  const open = await loggedInTab();
  if (!open) return false;
  const { taxRin } = open.session;
  const { unresolved } = await readQueue(queue, { taxRin });
  const ofCalls = new Map(unresolved.map(({ submission }) => [submission.record.call?.id, submission]));
  for (const one of ofCalls.values())
    if (await findInRecent({ tabId: open.tabId, taxRin }, one).catch(ignoreStop)) return true;
  return false;
}

async function endUpdateWait(): Promise<void> {
  const status = await askStatus(STATUS_TIMEOUT_MS);
  const { cls, signAllowed } = await readHostState();
  if (cls === 'too_old') await installRequired();
  // One that was taken off the computer is no update: what follows tells of it.
  const isMissing = !status.ok && isGone(status) && cls !== 'updating';
  if (!isMissing && !(status.ok && signAllowed)) throw await updateStop();
  await setRun({ phase: 'idle', code: '', text: '', updateSince: 0 });
}

async function installRequiredUpdate(): Promise<void> {
  const { required, cls } = await readHostState();
  if (!required && cls !== 'too_old') return;
  const answer = await installRequired();
  if (answer?.ok && (answer.phase === 'applied' || answer.phase === 'applying'))
    throw stopRun('wait_update', 'HOST_UPDATING');
}

const installRequired = () =>
  hostUpdateApplyIfStaged({ forRequiredStep: true, onlyRequired: true }).catch(() => null);
