/*
 * Plays an update as a stream of answers with pauses between them, the ending being chosen by the
 * state file. An `apply` request goes to the installing generator, and any other op runs through
 * the fetching phases. A change of state is written before the last answer is yielded, so whoever
 * gets that answer can already read it.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import type { Request } from './requests';
import { changeState, readState } from './state';

const STEP_MS = 20;

/** What the application says while it fetches or installs its own new version. */
export async function* updateAnswers(folder: string, { op }: Request): AsyncGenerator<object> {
  const state = readState(folder);
  if (op === 'apply') {
    yield* apply(folder);
    return;
  }
  for (const phase of ['checking', 'downloading', 'unpacking', 'verifying']) {
    yield { phase };
    await sleep(STEP_MS);
  }
  // The outcome comes from the state read before the first phase; changing it while the phases run
  // has no effect on this run.
  const { stageOutcome: phase, newVersion: version, minExtension } = state;
  if (phase === 'staged') {
    changeState(folder, { update: { ...state.update, state: 'staged', staged: version } });
    yield { phase, version, ...(minExtension && { min_extension: minExtension }) };
  } else yield phase === 'failed' ? { phase, error: 'DOWNLOAD_FAILED' } : { phase };
}

async function* apply(folder: string): AsyncGenerator<object> {
  const { applyOutcome: phase, update, newVersion, path, installMs } = readState(folder);
  await sleep(installMs);
  // Clears the staged version. The outcome `applying` doesn't use this and keeps it, and `busy`
  // writes nothing.
  const settled = { ...update, state: 'idle', staged: '' };
  if (phase === 'applied') {
    changeState(folder, { version: update.staged || newVersion, update: { ...settled, last_result: 'ok' } });
    yield { phase, expected_path: path };
  } else if (phase === 'applying') {
    changeState(folder, { update: { ...update, state: 'applying' } });
    yield { phase };
  } else if (phase === 'busy') yield { phase };
  else {
    // Both `failed` and `rolled_back` end here, with the version unchanged.
    changeState(folder, { update: { ...settled, last_result: phase, last_error: 'INSTALL_FAILED' } });
    yield { phase, error: 'INSTALL_FAILED' };
  }
}
