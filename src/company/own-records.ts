import { KEY_ACCOUNT } from '../core/account/account-record';
import {
  type Change,
  changeAt,
  changeRecord,
  localArea,
  type StorageKey,
  type StoredRecords,
  storedRecord,
} from '../shared/storage';
import { belongsTo, type Company, companyOf, nameFor } from './company';

/**
 * Settings that each company has for itself, so that one account's never act for the next. Those of the
 * first company stand under the plain keys; any other's have its id behind them.
 */

const KEY_OWNER = 'quorvalen_settings_owner';
/** Whose the plain records are; the first company that is linked, where an older version left them. */
type SettingsOwner = { company_id: string };

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_OWNER]: SettingsOwner;
  }
}

/** To be called for each linked account before anything reads its settings. */
export async function claimSettings(company: Company): Promise<void> {
  if (!isUnclaimed(await storedRecord(KEY_OWNER), company)) return;
  await changeRecord(KEY_OWNER, (owner) =>
    isUnclaimed(owner, company) ? { company_id: company.id } : undefined,
  );
}

/** Also while they stand under the e-mail of an account whose company is known by now. */
function isUnclaimed(owner: SettingsOwner | undefined, company: Company): boolean {
  return !owner || (owner.company_id !== company.id && belongsTo(owner, company));
}

export async function settingsOwner(): Promise<string | undefined> {
  return (await storedRecord(KEY_OWNER))?.company_id;
}

/** Without a company, that of the linked account. */
export async function ownRecord<K extends StorageKey>(
  key: K,
  company?: Company,
): Promise<StoredRecords[K] | undefined> {
  const { own, former } = await keysOf(key, company);
  const stored: Record<string, StoredRecords[K]> = await localArea().get([own, former]);
  return stored[own] ?? stored[former];
}

/** As `changeRecord`. */
export async function changeOwnRecord<K extends StorageKey>(
  key: K,
  change: Change<StoredRecords[K]>,
  company?: Company,
): Promise<StoredRecords[K] | undefined> {
  const account = await storedRecord(KEY_ACCOUNT);
  if (company ?? account) await claimSettings(company ?? companyOf(account));
  const { own, former } = await keysOf(key, company);
  return changeAt<StoredRecords[K]>(own, async (stored) => {
    const known: Record<string, StoredRecords[K]> = stored === undefined ? await localArea().get(former) : {};
    return change(stored ?? known[former]);
  });
}

/** Where a company's record stands, and where it stood while only the account's e-mail was known. */
async function keysOf(key: StorageKey, given?: Company): Promise<{ own: string; former: string }> {
  const account = given ? undefined : await storedRecord(KEY_ACCOUNT);
  // Whoever has unlinked his account still sees what he had set.
  if (!given && !account) return { own: key, former: key };
  const company = given ?? companyOf(account);
  const owner = await storedRecord(KEY_OWNER);
  const own = nameFor(owner ? { [key]: owner } : {}, key, company);
  return { own, former: own === key ? key : `${key}@${company.formerId}` };
}
