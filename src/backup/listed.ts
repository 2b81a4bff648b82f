import { KEY_Q_OUTDATED } from '../queue/records';
import { groupBy } from '../shared/group-by';
import { changeRecord, localArea, storageSet, storedRecord } from '../shared/storage';
import { deviceOf } from './envelope/counts';
import type { CloudSnapshot } from './messages';
import { KEY_ORIGINS, madeAt, partFromCopy, type StoredOrigins } from './origins';
import { isRestoring } from './restore-turn';
import { snapshotHeads } from './timeline';

/** What the account server's list tells of the owner's other devices. */

/** The one that a new computer takes. */
export function newestOfUse(listed: readonly CloudSnapshot[]): CloudSnapshot | undefined {
  return listed.find(holdsSomething) ?? listed[0];
}

function holdsSomething({ counts = {} }: CloudSnapshot): boolean {
  const { docs, expenses, employees, hasPortalCred, hasSapCred, keysCount } = counts;
  return Boolean(docs || expenses || employees || hasPortalCred || hasSapCred || keysCount);
}

/** Of each other device the newest snapshot, where it had saved what isn't here before this one was taken into use. */
export function leftAtOthers(
  listed: readonly CloudSnapshot[],
  { device, taken, begunAt = 0, isComplete }: StoredOrigins,
): CloudSnapshot[] {
  if (isComplete) return [];
  const news = listed.filter((one) => {
    const maker = deviceOf(one);
    return maker && maker !== device && madeAt(one.snapshot_id) > (taken[maker]?.at ?? 0);
  });
  return [...groupBy(news, deviceOf).values()]
    .filter((own) => own.some(({ snapshot_id }) => madeAt(snapshot_id) <= begunAt))
    .flatMap((own) => newestOfUse(own) ?? []);
}

/** To be called with each list. One that is read during a restore doesn't know yet what that brings. */
export async function noteListed(listed: readonly CloudSnapshot[]): Promise<void> {
  if (await isRestoring()) return;
  await noteCopy(listed);
  await noteLeft(listed);
}

/** Resolves whether other devices have saved what isn't here: the queue waits for it. */
export async function noteLeft(listed: readonly CloudSnapshot[]): Promise<boolean> {
  const own = await storedRecord(KEY_ORIGINS);
  const isAnyLeft = own !== undefined && leftAtOthers(listed, own).length > 0;
  await changeRecord(KEY_Q_OUTDATED, (stored = false) => (stored === isAnyLeft ? undefined : isAnyLeft));
  return isAnyLeft;
}

/** The server gives no list: nothing holds the queue but what an earlier one has named. */
export async function noteUnlisted(): Promise<void> {
  await changeRecord(KEY_Q_OUTDATED, (stored) => (stored === 'asking' ? false : undefined));
}

/** The owner goes on without it. */
export async function stopOffering(): Promise<void> {
  await changeRecord(KEY_ORIGINS, (stored) => stored && { ...stored, isComplete: true });
  await storageSet(localArea(), { [KEY_Q_OUTDATED]: false });
}

/** What this device made lately is in its timeline, too. */
async function noteCopy(listed: readonly CloudSnapshot[]): Promise<void> {
  const own = await storedRecord(KEY_ORIGINS);
  const heads = await snapshotHeads();
  const oldest = heads.at(-1);
  if (!own || !oldest) return;
  const here = new Set(heads.map(({ snapshotId }) => snapshotId));
  const ofCopy = listed.findLast(
    (one) =>
      deviceOf(one) === own.device &&
      !here.has(one.snapshot_id) &&
      madeAt(one.snapshot_id) > Math.max(madeAt(oldest.snapshotId), own.sentAloneAt ?? 0),
  );
  if (ofCopy) await partFromCopy({ snapshotId: ofCopy.snapshot_id, device: own.device });
}
