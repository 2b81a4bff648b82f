import { isCustomerLocalAccount, KEY_ACCOUNT } from '../../core/account/account-record';
import { platform } from '../../shared/platform';
import { storedRecord } from '../../shared/storage';
import { onLocalChange } from '../../shared/view/follow';
import type { ConnectReply } from '../messages';

/** What an account that keeps its invoices on the device does there, each by its message. */
const LOCAL_TWINS: ReadonlyMap<string, string> = new Map([
  ['list', 'local-connect-list'],
  ['connect', 'local-connect-save'],
  ['test', 'local-connect-test'],
  ['disconnect', 'local-connect-disconnect'],
  ['sync_now', 'local-connect-sync'],
  ['upload_preview', 'local-upload-preview'],
  ['upload_commit', 'local-upload-commit'],
  ['item_map_get', 'local-item-map-get'],
  ['item_map_set', 'local-item-map-set'],
  ['item_map_bulk', 'local-item-map-bulk'],
]);

let customerLocal: Promise<boolean> | undefined;

/** Tells whether this account keeps its invoices on the device; follows a change of the account. */
export function isCustomerLocal(): Promise<boolean> {
  if (!customerLocal) {
    onLocalChange([KEY_ACCOUNT], (changed) => {
      customerLocal = Promise.resolve(isCustomerLocalAccount(changed[KEY_ACCOUNT]));
    });
    customerLocal = storedRecord(KEY_ACCOUNT).then(isCustomerLocalAccount, () => false);
  }
  return customerLocal;
}

/** The one road of every Connect action, to the account server or to this device; never rejects. */
export async function call(action: string, params: object = {}): Promise<ConnectReply> {
  const twin = (await isCustomerLocal()) ? LOCAL_TWINS.get(action) : undefined;
  const message = twin ? { type: twin, params } : { type: 'connect-call', action, params };
  try {
    const reply: unknown = await platform.runtime.sendMessage(message);
    if (reply) return reply as ConnectReply;
  } catch {
    // said below
  }
  return { ok: false, error: 'SERVER_UNREACHABLE' };
}
