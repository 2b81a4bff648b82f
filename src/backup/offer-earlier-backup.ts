import { belongsTo, companyOf } from '../company/company';
import { KEY_ACCOUNT } from '../core/account/account-record';
import { changeRecord, storedRecord } from '../shared/storage';
import { cloudSnapshots } from './cloud';
import { newestOfUse } from './listed';
import { askForKeyOf, offerHiddenBackup } from './locked-backup';
import { KEY_AUTO_BACKUP_META } from './records';
import { LOCAL_KEEP_MAX, snapshotHeads } from './timeline';

/**
 * The first snapshot that this device sends for a company stands on the server as the newest. What the account has
 * there from before never came back here, where the owner had something on the device already.
 */
export async function offerEarlierBackup(): Promise<void> {
  const company = companyOf(await storedRecord(KEY_ACCOUNT));
  const { companies = [] } = (await storedRecord(KEY_AUTO_BACKUP_META)) ?? {};
  if (companies.some((company_id) => belongsTo({ company_id }, company))) return;
  const isOfHere = async () => (await snapshotHeads()).some(({ syncedCloud }) => syncedCloud);
  // The list corrects these marks: before it also those count that the server has dropped since.
  const wasOfHere = await isOfHere();
  const earlier = newestOfUse(await cloudSnapshots());
  if (earlier && !wasOfHere && !(await isOfHere())) await askForKeyOf(earlier);
  await changeRecord(KEY_AUTO_BACKUP_META, (meta) => ({ ...meta, companies: [...companies, company.id] }));
}

/**
 * The owner has come with his card: what he put off, else the newest backup of another computer, waits for it.
 * Resolves whether there is one.
 */
export async function offerBackupOfOthers(): Promise<boolean> {
  if (await offerHiddenBackup()) return true;
  const heads = await snapshotHeads();
  // What has left a full timeline looks like another computer's.
  if (heads.length >= LOCAL_KEEP_MAX) return false;
  const own = new Set(heads.map(({ snapshotId }) => snapshotId));
  const newest = newestOfUse((await cloudSnapshots()).filter(({ snapshot_id }) => !own.has(snapshot_id)));
  if (newest) await askForKeyOf(newest);
  return newest !== undefined;
}
