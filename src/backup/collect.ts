import { companyOf } from '../company/company';
import { KEY_ACCOUNT } from '../core/account/account-record';
import { utf8 } from '../localfirst/crypto/ciphers';
import type { SavedLoginCopies } from '../logins/messages';
import { KEY_PORTAL_LOGIN, KEY_SAP_LOGIN } from '../logins/records';
import type { BackupPart } from '../shared/backup-part';
import { sha256Hex } from '../shared/bytes';
import { type Fields, fieldsOf } from '../shared/records';
import { send } from '../shared/send';
import { localArea, storedKeys, storedRecord } from '../shared/storage';
import { compareText } from '../tax-engine/reading';
import { isLogin } from './envelope/counts';
import { ownOrigins } from './origins';
import { partOf } from './parts';
import type { BackupPayload } from './payload';

/** So many records at once: all of them pass through the page, which goes on answering its owner. */
const SLICE = 200;

/** What is stored, part by part, all of one moment; of lasting records only the keys. */
export interface StoredParts {
  records: ReadonlyMap<BackupPart, Fields>;
  lasting: readonly string[];
  /** When each login was saved. */
  logins: readonly unknown[];
}

export async function readParts(): Promise<StoredParts> {
  const covered = (await storedKeys()).sort(compareText).flatMap((key) => {
    const part = partOf(key);
    return part ? [{ key, part }] : [];
  });
  const changing = covered.filter(({ part }) => !part.lasting);
  const logins = [KEY_PORTAL_LOGIN, KEY_SAP_LOGIN];
  const stored: Fields = await localArea().get([...changing.map(({ key }) => key), ...logins]);
  const records = new Map<BackupPart, Fields>();
  for (const { key, part } of changing)
    records.set(part, Object.assign(records.get(part) ?? {}, { [key]: stored[key] }));
  return {
    records,
    lasting: covered.filter(({ part }) => part.lasting).map(({ key }) => key),
    logins: logins.map((key) => fieldsOf(stored[key]).saved_at ?? 0),
  };
}

/** The same for two snapshots between which the owner's data didn't change. */
export async function payloadHash(
  { records, lasting, logins }: StoredParts,
  withLogins: boolean,
): Promise<string> {
  const storage: unknown[] = [];
  for (const [part, stored] of records) {
    const own = Object.entries(stored).filter(([key]) => !part.isIncidental?.(key));
    const fields = Object.fromEntries(own);
    if (own.length > 0) storage.push(part.essence ? await part.essence(fields) : fields);
  }
  const content = { storage, lasting: lasting.length, hasCred: withLogins ? logins : [] };
  return sha256Hex(utf8(JSON.stringify(content)));
}

export async function collectLocalBackupPayload({
  includeCredentials = true,
  stored,
}: {
  includeCredentials?: boolean;
  stored?: StoredParts;
} = {}): Promise<BackupPayload> {
  const { records, lasting } = stored ?? (await readParts());
  const taken: Fields = {};
  for (const [part, own] of records) Object.assign(taken, part.take ? await part.take(own) : own);
  for (let at = 0; at < lasting.length; at += SLICE)
    Object.assign(taken, await localArea().get(lasting.slice(at, at + SLICE)));
  const storage = Object.fromEntries(
    Object.keys(taken)
      .sort(compareText)
      .map((key) => [key, taken[key]]),
  );
  const account = await storedRecord(KEY_ACCOUNT);
  // On a full disk there may be no room for the device's name: the rest is still worth a backup.
  const own = await ownOrigins().catch(() => null);
  return {
    format: 'quorvalen_full_backup_v2',
    exportedAt: new Date().toISOString(),
    storage,
    ...(account && { madeBy: companyOf(account) }),
    ...(own && { device: own.device, origins: { began: own.began, taken: own.taken } }),
    ...(includeCredentials ? await savedLogins() : { portalCred: null, sapCred: null }),
  };
}

/** Without an answer there are none: the rest is still worth a backup. */
async function savedLogins(): Promise<SavedLoginCopies> {
  const answer = await send('vault-cred-export');
  const { portalCred = null, sapCred = null } = answer?.ok ? answer : {};
  return { portalCred: isLogin(portalCred) ? portalCred : null, sapCred: isLogin(sapCred) ? sapCred : null };
}
