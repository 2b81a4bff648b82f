import { storedRecord } from '../../shared/storage';
import { neighbours } from '../neighbours';
import { KEY_ACCOUNT } from './account-record';

let applied: Promise<unknown> = Promise.resolve();

/** Tells local-first mode about the linked account; called when all areas are in place. */
export function resumeAccountRuntime(): void {
  applied = applyAccount().catch(() => undefined);
}

/**
 * Resolves once the worker's start has settled whose invoice queue it works on. An alarm may fire
 * earlier, and would ask the account server for a queue that is kept on this device.
 */
export function accountApplied(): Promise<unknown> {
  return applied;
}

async function applyAccount(): Promise<void> {
  const account = await storedRecord(KEY_ACCOUNT);
  if (account) await neighbours.localFirst.syncRuntime(account);
}
