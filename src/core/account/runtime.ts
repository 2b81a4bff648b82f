import { storedRecord } from '../../shared/storage';
import { neighbours } from '../neighbours';
import { type AccountRecord, KEY_ACCOUNT } from './account-record';

let applied: Promise<unknown> = Promise.resolve();

/** Tells local-first mode about the linked account; called when all areas are in place. */
export function resumeAccountRuntime(): void {
  applied = storedRecord(KEY_ACCOUNT)
    .then((account) => account && neighbours.localFirst.syncRuntime(account))
    .catch(() => undefined);
}

/** The same once the account server has told more of the account. */
export function applyAccount(account: AccountRecord): void {
  const apply = async () => neighbours.localFirst.syncRuntime(account);
  applied = apply().catch(() => undefined);
}

/**
 * Resolves once it is settled whose invoice queue the worker works on. An alarm, or a fresh link, may come
 * earlier, and would ask the account server for a queue that is kept on this device.
 */
export function accountApplied(): Promise<unknown> {
  return applied;
}
