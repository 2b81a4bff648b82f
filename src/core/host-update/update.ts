/*
 * Decides whether a reason to look for an update is good enough now, and if so notes the look and
 * starts a stage. Startup and alarm go by the time since the last look, policy and retry by the
 * class of the installed version.
 */
import { isRecent } from '../../shared/recent';
import { readSituation, type UpdateSituation } from './situation';
import { hostUpdateStage } from './stage';
import type { UpdateAnswer } from './update-port';
import { changeUpdateRecord } from './update-record';

const STARTUP_CHECK_AGE_MS = 60 * 60_000;
const CHECK_EVERY_MS = 6 * 60 * 60_000;

export type CheckReason = 'installed' | 'startup' | 'alarm' | 'policy' | 'retry';

/** Looks for a new version of the signing application when the reason makes a look due. */
export async function maybeCheckHostUpdate(
  reason: CheckReason,
  { force = false }: { force?: boolean } = {},
): Promise<UpdateAnswer> {
  const situation = await readSituation();
  const { host, state } = situation;
  if (!host) return { ok: false, skipped: 'NO_UPDATE_CAP' };
  if (state.cls === 'updating') return { ok: false, skipped: 'UPDATING' };
  if (!force && !isDue(reason, situation)) return { ok: false, skipped: 'NOT_DUE' };
  // Noted before the stage, so a look that fails or ends in BACKOFF also counts for the next
  // NOT_DUE.
  await changeUpdateRecord(() => ({ lastCheckAt: Date.now() }));
  return hostUpdateStage({ force: force || (reason === 'policy' && state.required) });
}

function isDue(reason: CheckReason, { state, record }: UpdateSituation): boolean {
  if (reason === 'policy' || reason === 'retry') {
    return state.cls === 'too_old' || state.cls === 'newer_available';
  }
  // Without an earlier look the time is 0, long past either limit, so the first one is due.
  return !isRecent(record.lastCheckAt ?? 0, reason === 'alarm' ? CHECK_EVERY_MS : STARTUP_CHECK_AGE_MS);
}
