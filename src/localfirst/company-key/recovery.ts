import { fromBase64, toBase64 } from '../../shared/bytes';
import { platform } from '../../shared/platform';
import { storageSet } from '../../shared/storage';
import type { Company } from '../company';
import { type Bytes, utf8 } from '../crypto/ciphers';
import { recoveryStorageKey, unwrapRecovery, wrapForRecovery } from '../crypto/wraps';
import { type CompanyKey, ensureLocalCompanyCdk } from './company-key';

/** The company's key, encrypted for the recovery code; follows the owner's browser profile. */
interface RecoveryRecord {
  epoch?: number;
  /** Base64. */
  blob?: string;
}

/** Without I, O, 0 and 1, which are easily taken for one another. */
const CHARACTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';
const ITERATIONS = 100_000;

/** The owner's code for 16 random bytes. */
export function buildRecoveryCode(bytes: Uint8Array): string {
  const text = Array.from(bytes.slice(0, 16), (byte) => CHARACTERS[byte % 32]).join('');
  return `QVN-${text.match(/.{4}/g)?.join('-')}`;
}

export async function deriveRkBytes(code: string, companyId: string): Promise<Bytes> {
  const material = await crypto.subtle.importKey('raw', utf8(code), 'PBKDF2', false, ['deriveBits']);
  const salt = utf8(`bx-wq-pepn|${companyId}`);
  const parameters = { name: 'PBKDF2', hash: 'SHA-256', salt, iterations: ITERATIONS };
  return new Uint8Array(await crypto.subtle.deriveBits(parameters, material, 256));
}

/** Protects the company's present key with the code; an earlier code stops working. */
export async function createRecovery(company: Company, code: string) {
  const { cdk, epoch } = await ensureLocalCompanyCdk(company);
  const [rkKey, rkRaw] = await Promise.all([recoveryStorageKey(company.id), deriveRkBytes(code, company.id)]);
  const wrapped = toBase64(await wrapForRecovery(cdk, rkRaw));
  await storageSet(platform.storage.sync, { [rkKey]: { epoch, blob: wrapped } });
  return { rkKey, wrapped, epoch };
}

/** The company's key from its recovery code, on a device that the browser profile followed to. */
export async function cdkRestoreFromRecovery(companyId: string, code: string): Promise<CompanyKey> {
  const rkKey = await recoveryStorageKey(companyId);
  const stored: Record<string, RecoveryRecord | undefined> = await platform.storage.sync.get(rkKey);
  const record = stored[rkKey];
  const blob = fromBase64(record?.blob ?? '');
  if (!blob?.length) throw new Error('RECOVERY_NOT_FOUND');
  const cdk = await unwrapRecovery(blob, await deriveRkBytes(code, companyId));
  return { cdk, epoch: record?.epoch || 1, companyId };
}
