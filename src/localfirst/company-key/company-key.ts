import { belongsTo, type Company, nameFor } from '../../company/company';
import { fromBase64, toBase64 } from '../../shared/bytes';
import { chain } from '../../shared/chain';
import { localArea, storageSet, storedRecord } from '../../shared/storage';
import { type Bytes, randomBytes } from '../crypto/ciphers';
import { type CompanySession, openSession } from '../crypto/session';
import { unwrapForDevice, wrapForDevice } from '../crypto/wraps';
import { ensureDeviceKey } from './device-key';
import { type ConnectorSecret, KEY_CONNECT_SECRETS, resealed, secretsUnder } from './secrets-record';

/** The key that all devices of a company share; everything that leaves the device is encrypted with it. */
export interface CompanyKey {
  cdk: Bytes;
  /** Names one generation of the key. */
  epoch: number;
  companyId: string;
}

/** The key as it is stored: encrypted for this device's own key. */
export interface CompanyKeyRecord {
  company_id?: string;
  epoch?: number;
  b64?: string;
}

/** What using a stored key fails with once the device's own key is gone, which opened it. */
export const KEY_LOST = 'COMPANY_KEY_LOST';

/** Every further company that was linked on this device has its id behind the name. */
export const KEY_LOCAL_CDK = 'quorvalen_local_cdk';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_LOCAL_CDK]: CompanyKeyRecord;
  }
}

/** Every read and write of these records, and of what is encrypted with the key on this device. */
const inTurn = chain();

/** The company's key, made on first need. A stored one that does not open fails and is never replaced. */
export function ensureLocalCompanyCdk(company: Company): Promise<CompanyKey> {
  return inTurn(() => presentKey(company));
}

/** Runs a task while nobody can replace the key. The task must not ask for the key again. */
export function withCompanyKey<T>(
  company: Company,
  task: (session: CompanySession, epoch: number) => Promise<T>,
): Promise<T> {
  return inTurn(async () => {
    const key = await presentKey(company);
    return task(await sessionOf(key), key.epoch);
  });
}

/**
 * Puts the key of the device that sent an invite in place of this one's; the credentials of connected
 * systems stay readable. The queue's adapter has to open its session anew.
 */
export function replaceLocalCompanyCdk(company: Company, { cdk, epoch }: Omit<CompanyKey, 'companyId'>) {
  return inTurn(async () => {
    const next = { cdk, epoch, companyId: company.id };
    const { name, record } = await find(company);
    // One that doesn't open any more protects nothing that could be read.
    const former = record?.b64 ? await opened(record, company).catch(() => null) : null;
    await store(name, next, former ? await movedSecrets(former.key, next, company) : {});
  });
}

/** The key as the encrypted backup carries it to another device; null when it doesn't open here. */
export async function portableKey(record: CompanyKeyRecord): Promise<CompanyKeyRecord | null> {
  const open = await opened(record, { id: record.company_id ?? '', formerId: '' }).catch(() => null);
  return open && { ...record, b64: toBase64(open.key.cdk) };
}

/**
 * Takes a company's key, and credentials that it encrypts, out of a backup. It takes the place of one that is
 * missing, doesn't open or "yields" to it; else the credentials are encrypted with the key that stays.
 */
export function restoreKey(
  company: Company,
  record: CompanyKeyRecord,
  given: Readonly<Record<string, ConnectorSecret>>,
  yields: (own: CompanyKey, given: CompanyKey) => Promise<boolean>,
): Promise<void> {
  return inTurn(async () => {
    const { key } = await opened(record, company);
    const present = await find(company);
    const own = present.record?.b64 ? await opened(present.record, company).catch(() => null) : null;
    if (!own || (await yields(own.key, key)))
      await store(present.name, key, own ? await movedSecrets(own.key, key, company) : {});
    const secrets = (await storedRecord(KEY_CONNECT_SECRETS)) ?? {};
    const next = await presentKey(company);
    const restored = Object.entries(given).filter(([, secret]) => belongsTo(secret, company));
    if (restored.length === 0) return;
    const keys = { from: await sessionOf(key), to: await sessionOf(next), epoch: next.epoch };
    const readable = await resealed(Object.fromEntries(restored), keys, company);
    for (const [name, secret] of Object.entries(readable))
      secrets[nameFor(secrets, name.split('@')[0]!, company)] = secret;
    await storageSet(localArea(), { [KEY_CONNECT_SECRETS]: secrets });
  });
}

export function sessionOf({ cdk, companyId }: CompanyKey): Promise<CompanySession> {
  return openSession({ cdkRaw: cdk, companyId });
}

async function presentKey(company: Company): Promise<CompanyKey> {
  const { name, record } = await find(company);
  if (!record?.b64) {
    const fresh = { cdk: randomBytes(32), epoch: 1, companyId: company.id };
    await store(name, fresh);
    return fresh;
  }
  const { key, wrapped } = await opened(record, company);
  const own = { ...key, companyId: company.id };
  // A key kept under the e-mail passes to the company's id, and with it what hangs on the id.
  if (key.companyId !== company.id) await store(name, own, await movedSecrets(key, own, company));
  else if (!wrapped || !record.company_id) await store(name, own);
  return own;
}

/** The company's record, or the name under which to store one. */
async function find(company: Company): Promise<{ name: string; record?: CompanyKeyRecord }> {
  const further = `${KEY_LOCAL_CDK}_${company.id}`;
  const names = [KEY_LOCAL_CDK, further, `${KEY_LOCAL_CDK}_${company.formerId}`];
  const stored: Record<string, CompanyKeyRecord | undefined> = await localArea().get(names);
  for (const name of names) {
    const record = stored[name];
    if (record?.b64 && belongsTo(record, company)) return { name, record };
  }
  return { name: stored[KEY_LOCAL_CDK]?.b64 ? further : KEY_LOCAL_CDK };
}

async function opened({ b64 = '', epoch, company_id }: CompanyKeyRecord, company: Company) {
  const blob = fromBase64(b64) ?? new Uint8Array();
  // An earlier store kept the bare key.
  const wrapped = blob.length !== 32;
  const cdk = wrapped ? await unwrapped(blob) : blob;
  return { key: { cdk, epoch: Number(epoch) || 1, companyId: company_id || company.id }, wrapped };
}

async function unwrapped(blob: Bytes): Promise<Bytes> {
  const { privateKey } = await ensureDeviceKey();
  return unwrapForDevice(blob, privateKey).catch(() => {
    throw new Error(KEY_LOST);
  });
}

async function movedSecrets(former: CompanyKey, next: CompanyKey, company: Company) {
  const [from, to] = await Promise.all([sessionOf(former), sessionOf(next)]);
  return secretsUnder({ from, to, epoch: next.epoch }, company);
}

async function store(name: string, { cdk, epoch, companyId }: CompanyKey, more = {}): Promise<void> {
  const { spki } = await ensureDeviceKey();
  const record = { company_id: companyId, epoch, b64: toBase64(await wrapForDevice(cdk, spki)) };
  await storageSet(localArea(), { ...more, [name]: record });
}
