import { type Company, companyOf, isSameCompany } from '../company/company';
import { linkedCompany } from '../company/linked-company';
import { withOwnSources, withRowsOfOthers } from '../connect/connections/backup-part';
import { KEY_ACCOUNT } from '../core/account/account-record';
import { KEY_PORTAL_LOGIN, KEY_SAP_LOGIN } from '../logins/records';
import type { KnownEntries } from '../shared/known-entries';
import { type Fields, isFields } from '../shared/records';
import { send } from '../shared/send';
import { localArea, storageGet, storedRecord } from '../shared/storage';
import { isLogin } from './envelope/counts';
import { PARTS, partOf } from './parts';
import type { BackupPayload } from './payload';

/** Which recovery card opens new snapshots: the one whose key the owner has just typed, or still this device's own. */
export type NewCard = 'typed' | 'own';

export interface PutBack {
  ok: true;
  restoredKeys: number;
  /** At least one saved login is back. */
  credRestored: boolean;
  /** Where the owner typed the key of another card than this device had. */
  newCard?: NewCard;
}

interface HowToPutBack {
  replaceMode?: boolean;
  /** What is here has had alike with the snapshot's device; without it everything of the snapshot is news. */
  known?: KnownEntries | undefined;
}

/** Hands every record back to the area that it belongs to. Running it again after it was cut off does no harm. */
export async function applyRestoredPayload(
  payload: Partial<BackupPayload>,
  { replaceMode = false, known }: HowToPutBack = {},
): Promise<PutBack> {
  if (!isFields(payload) || !isFields(payload.storage)) throw new Error('INVALID_BACKUP_PAYLOAD');
  const records = new Map(PARTS.map((part) => [part, {} as Fields]));
  const other = await otherCompany(payload);
  const storage = await withRowsOfOthers(payload.storage, other ?? (await linkedCompany()));
  const given = replaceMode || other ? storage : await withOwnSources(storage);
  for (const [key, value] of Object.entries(given)) {
    const part = partOf(key);
    if (!part || value === undefined) continue;
    records.get(part)![part.isOwn && other && !key.includes('@') ? `${key}@${other.id}` : key] = value;
  }
  let restoredKeys = 0;
  for (const [part, own] of records) {
    const { length } = Object.keys(own);
    if (length > 0) await part.putBack(own, replaceMode, known);
    restoredKeys += length;
  }
  // Logins end with their account's link, and no other account logs in with them.
  return { ok: true, restoredKeys, credRestored: !other && (await putBackLogins(payload, replaceMode)) };
}

/** Who made the snapshot, unless it was the company that is linked now: its rules may not act for this one. */
async function otherCompany({ madeBy }: Partial<BackupPayload>): Promise<Company | null> {
  const account = await storedRecord(KEY_ACCOUNT);
  const isKnown = Boolean(account?.company_id || account?.email);
  return madeBy && isKnown && !isSameCompany(madeBy, companyOf(account)) ? madeBy : null;
}

/** The portal may take the password of a login no more that was saved here anew. */
async function putBackLogins(
  { portalCred = null, sapCred = null }: Partial<BackupPayload>,
  replace: boolean,
): Promise<boolean> {
  const stored = replace ? {} : await storageGet(localArea(), [KEY_PORTAL_LOGIN, KEY_SAP_LOGIN]);
  const copies = {
    portalCred: isLogin(portalCred) && !stored[KEY_PORTAL_LOGIN]?.saved_at ? portalCred : null,
    sapCred: isLogin(sapCred) && !stored[KEY_SAP_LOGIN]?.saved_at ? sapCred : null,
  };
  if (!copies.portalCred && !copies.sapCred) return false;
  const answer = await send('vault-cred-import', copies);
  return answer?.ok === true && (answer.portalRestored || answer.sapRestored);
}
