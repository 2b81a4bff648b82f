import { readSituation } from './situation';

/** Failed updates in a row after which the owner is asked for help. */
const FAILURES = 3;

/** The signing application is too old to sign and doesn't come to update itself: its owner has to install the new one. */
export async function needsInstallByHand(): Promise<boolean> {
  const { host, state, record } = await readSituation();
  if (state.signAllowed || state.cls === 'updating') return false;
  const isStuck = Boolean(record.stuckVersion) && record.stuckVersion === host?.version;
  return !host || isStuck || (record.failCount ?? 0) >= FAILURES;
}
