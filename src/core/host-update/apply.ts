import { type Fields, textOf } from '../../shared/records';
import { localArea, storageRemove, storageSet } from '../../shared/storage';
import { askStatus } from '../signing-app/token-status';
import { backoffDelayMs, earliestNextTry } from './backoff';
import { maybeReloadExtensionOnUpdate } from './extension-update';
import { KEY_UPDATING_LEASE, UPDATING_LEASE_TTL_MS, type UpdatingLease, updateOf } from './host-records';
import { isInstallRunning, whileInstalling } from './host-state';
import { canInstallNow, getNativeInFlightCount, type InstallMoment } from './install-guard';
import { acquireUpdateLease, releaseUpdateLease } from './port-lease';
import { readSituation, type UpdateSituation } from './situation';
import { exchangeUpdate, type UpdateAnswer } from './update-port';
import { changeUpdateRecord, recordStaged } from './update-record';

export interface ApplyOptions extends InstallMoment {
  /** Tries before the wait after a failure is over and past the limit of tries, too. */
  force?: boolean;
  onlyRequired?: boolean;
  onProgress?: (progress: Fields) => void;
}

/** Failed installs of one version after which it is no longer tried unasked. */
const MAX_APPLY_TRIES = 3;
const STATUS_TIMEOUT_MS = 15_000;

/** Installs the version that the application holds ready, if there is one and the moment disturbs nobody. */
export async function hostUpdateApplyIfStaged(options: ApplyOptions = {}): Promise<UpdateAnswer> {
  if (!options.forRequiredStep && (await maybeReloadExtensionOnUpdate(options))) {
    return { ok: true, phase: 'ext_reloading' };
  }
  const situation = await readSituation();
  if (situation.state.cls === 'updating') {
    // One that goes on by itself is over once a status answer says so, and nobody else may be asking.
    if (!isInstallRunning()) await askStatus(STATUS_TIMEOUT_MS);
    return { ok: false, skipped: 'ALREADY_UPDATING' };
  }
  const version = stagedVersion(situation);
  const hindrance = hindranceOf(situation, version, options);
  if (hindrance) return { ok: false, ...hindrance };
  const verdict = await canInstallNow(options);
  if (!verdict.ok) return { ok: false, skipped: verdict.reason };

  const owner = await acquireUpdateLease('apply');
  if (!owner) return { ok: false, error: 'UPDATE_PORT_BUSY' };
  try {
    return await install(version, situation.state.required, options.onProgress);
  } finally {
    await releaseUpdateLease(owner);
  }
}

function stagedVersion({ host, record }: UpdateSituation): string {
  return textOf(updateOf(host).staged) || record.stagedVersion || '';
}

function hindranceOf({ host, state, record }: UpdateSituation, version: string, options: ApplyOptions) {
  if (!host) return { skipped: 'NO_UPDATE_CAP' };
  if (!version && updateOf(host).state !== 'staged') return { skipped: 'NOT_STAGED' };
  if (options.onlyRequired && !state.required) return { skipped: 'NOT_REQUIRED' };
  if (options.force) return null;
  if (record.applyVersion === version && (record.applyTries ?? 0) >= MAX_APPLY_TRIES) {
    return { skipped: 'MAX_APPLY_TRIES', version };
  }
  const nextTryAt = earliestNextTry(host, record);
  return nextTryAt > Date.now() ? { skipped: 'BACKOFF', nextTryAt } : null;
}

async function install(
  version: string,
  required: boolean,
  onProgress: ApplyOptions['onProgress'],
): Promise<UpdateAnswer> {
  const lease: UpdatingLease = { version, at: Date.now(), ttlMs: UPDATING_LEASE_TTL_MS };
  const answer = await whileInstalling(async () => {
    await storageSet(localArea(), { [KEY_UPDATING_LEASE]: lease });
    // A call that began before the lease stood has not seen it, and the install would cut it off.
    if (getNativeInFlightCount() > 0) {
      await storageRemove(localArea(), [KEY_UPDATING_LEASE]);
      return { ok: false, skipped: 'NATIVE_IN_FLIGHT' };
    }
    const final = await exchangeUpdate({ op: 'apply' }, onProgress);
    await recordOutcome(final, lease, required);
    return final;
  });
  // What is stored of the application dates from before the install.
  if (isInstalled(answer)) await askStatus(STATUS_TIMEOUT_MS);
  return answer;
}

/** An application without anything left to install is as good as updated. */
function isInstalled({ ok, phase }: UpdateAnswer): boolean {
  return ok && (phase === 'applied' || phase === 'up_to_date');
}

async function recordOutcome(answer: UpdateAnswer, lease: UpdatingLease, required: boolean): Promise<void> {
  const now = Date.now();
  if (answer.ok && answer.phase === 'applying') return changeUpdateRecord(() => ({ lastAttemptAt: now }));

  const expectedPath = textOf(answer.expected_path);
  if (isInstalled(answer) && expectedPath) {
    await storageSet(localArea(), { [KEY_UPDATING_LEASE]: { ...lease, expected_path: expectedPath } });
  } else {
    await storageRemove(localArea(), [KEY_UPDATING_LEASE]);
  }
  if (isInstalled(answer)) return recordStaged('', { applyTries: 0, applyVersion: '' });
  if (answer.phase === 'busy' || answer.error === 'HOST_BUSY') return;
  return changeUpdateRecord((stored) => {
    const applyTries = stored.applyVersion === lease.version ? (stored.applyTries ?? 0) + 1 : 1;
    return {
      applyTries,
      applyVersion: lease.version,
      failCount: (stored.failCount ?? 0) + 1,
      lastAttemptAt: now,
      nextTryAt: now + backoffDelayMs(applyTries, required),
    };
  });
}
