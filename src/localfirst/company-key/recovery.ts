import type { Company } from '../../company/company';
import { fromBase64, toBase64 } from '../../shared/bytes';
import { platform } from '../../shared/platform';
import { storageSet } from '../../shared/storage';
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

async function deriveRkBytes(code: string, companyId: string): Promise<Bytes> {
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

/**
 * The company's key from its recovery code. The browser brings the encrypted key to the owner's other
 * devices; `elsewhere` gives further copies of it, for a browser that does not.
 */
export async function cdkRestoreFromRecovery(
  companyId: string,
  code: string,
  elsewhere: (rkKey: string) => Promise<readonly RecoveryRecord[]> = async () => [],
): Promise<CompanyKey> {
  const rkKey = await recoveryStorageKey(companyId);
  const stored: Record<string, RecoveryRecord | undefined> = await platform.storage.sync.get(rkKey);
  const copies = [stored[rkKey], ...(await elsewhere(rkKey))];
  const opener = await deriveRkBytes(code, companyId);
  let failure = new Error('RECOVERY_NOT_FOUND');
  for (const copy of copies) {
    const blob = fromBase64(copy?.blob ?? '');
    if (!blob?.length) continue;
    try {
      return { cdk: await unwrapRecovery(blob, opener), epoch: copy?.epoch || 1, companyId };
    } catch (wrong) {
      failure = wrong as Error;
    }
  }
  throw failure;
}

/** The code as it was made, from what the owner typed of it; empty when it is none. */
export function typedRecoveryCode(typed: string): string {
  const [, groups = ''] =
    /^QVN([A-HJ-NP-Z2-9]{16})$/.exec(typed.toUpperCase().replace(/[^A-Z0-9]/g, '')) ?? [];
  return groups && `QVN-${groups.match(/.{4}/g)?.join('-')}`;
}
