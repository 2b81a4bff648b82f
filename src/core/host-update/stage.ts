/*
 * Takes the application through one stage: it checks that an update is possible and due, takes the
 * port lease, sends the request and records how it ended. The situation is read once at the start,
 * and its class later decides how long a failure has to wait. The lease covers everything from the
 * request to the record, and is given back however the attempt ends.
 */
import { platform } from '../../shared/platform';
import { type Fields, textOf } from '../../shared/records';
import { getDeviceId } from '../account/device-id';
import { backoffDelayMs, earliestNextTry } from './backoff';
import { lookForExtensionUpdate } from './extension-update';
import type { HostClass } from './host-class';
import { acquireUpdateLease, releaseUpdateLease } from './port-lease';
import { readSituation } from './situation';
import { exchangeUpdate, type UpdateAnswer } from './update-port';
import { changeUpdateRecord, recordStaged } from './update-record';
import { compareVersions } from './versions';

export interface StageOptions {
  /** Tries before the wait after a failure is over, too. */
  force?: boolean;
  /**
   * Gets the messages of the phases that count as progress, not the final answer.
   */
  onProgress?: (progress: Fields) => void;
}

/** Has the application fetch and check its newest version, ready to install. */
export async function hostUpdateStage({ force, onProgress }: StageOptions = {}): Promise<UpdateAnswer> {
  const { host, state, record } = await readSituation();
  if (!host) return { ok: false, error: 'UPDATE_UNSUPPORTED' };
  // Looked at before the lease is taken, so an attempt that has to wait keeps no other from the
  // port.
  const nextTryAt = earliestNextTry(host, record);
  if (!force && nextTryAt > Date.now()) return { ok: false, skipped: 'BACKOFF', nextTryAt };

  const owner = await acquireUpdateLease('stage');
  if (!owner) return { ok: false, error: 'UPDATE_PORT_BUSY' };
  try {
    // Inside the try, as a failure to get the device id must give the lease back too.
    const extVersion = platform.runtime.getManifest().version;
    const request = { op: 'stage', device_id: await getDeviceId(), ext_version: extVersion } as const;
    const answer = await exchangeUpdate(request, onProgress);
    // Stored before the lease is released, so whoever gets the lease next finds this outcome in
    // the record.
    await recordOutcome(answer, state);
    const neededExtension = textOf(answer.min_extension);
    if (answer.ok && neededExtension && compareVersions(neededExtension, extVersion) > 0) {
      await lookForExtensionUpdate();
    }
    return answer;
  } finally {
    await releaseUpdateLease(owner);
  }
}

function recordOutcome(answer: UpdateAnswer, state: HostClass): Promise<void> {
  const now = Date.now();
  const version = textOf(answer.version);
  if (answer.ok && answer.phase === 'staged')
    return recordStaged(version, { lastCheckAt: now, stuckVersion: '' });
  // No newer version was found. If the installed one is too old to be used, it is noted as stuck;
  // otherwise the note is emptied.
  if (answer.ok && answer.phase === 'up_to_date') {
    const stuckVersion = state.cls === 'too_old' ? textOf(state.host?.version) : '';
    return recordStaged('', { lastCheckAt: now, stuckVersion });
  }
  // Whatever is neither staged nor up to date counts as a failure, a busy application included.
  // The count builds on the record as stored by then: 2 becomes 3, and the wait is worked out from
  // 3.
  return changeUpdateRecord((stored) => {
    const failCount = (stored.failCount ?? 0) + 1;
    return {
      failCount,
      failedVersion: version || stored.failedVersion,
      lastAttemptAt: now,
      nextTryAt: now + backoffDelayMs(failCount, state.required),
    };
  });
}
