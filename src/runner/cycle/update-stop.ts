import { needsInstallByHand } from '../../core/host-update/by-hand';
import { type RunStop, stopRun } from '../../submissions/stop';

/** The run waits for a newer signing application, whoever installs it, and then goes on by itself. */
export async function updateStop(): Promise<RunStop> {
  return stopRun('wait_update', (await needsInstallByHand()) ? 'HOST_TOO_OLD' : 'HOST_UPDATING');
}
