import { putBack } from '../backup/message-handlers';
import { connectList } from '../connect/connections/list';
import { changeRows } from '../connect/connections/rows';
import { resolveSettings, rowOf } from '../connect/connections/settings';
import { KEY_ACCOUNT } from '../core/account/account-record';
import { messagesFrom } from '../core/message-table';
import type { ConnectorCredentials } from '../localfirst/connector-secrets';
import { holdForItemCode } from '../localfirst/item-codes/hold';
import { approveItemCode, localItemMapGet, setItemMapEntries } from '../localfirst/item-codes/map';
import { localSettings, posAndRules, savePosAndRule, storeLocalSettings } from '../localfirst/settings';
import { fieldsOf, listOf } from '../shared/records';
import { storedRecord } from '../shared/storage';
import { asText } from '../shared/text';
import { codedQueue, ownCompany, showQueue } from './queue';

const account = () => storedRecord(KEY_ACCOUNT);
const NO_KEYS: ConnectorCredentials = {
  apiKey: '',
  consumerKey: '',
  consumerSecret: '',
  token: '',
  origin: '',
};

/** Settings and lists that the phone keeps as a computer does, so that the backup takes them from one to the other. */
export const localMessages = messagesFrom(() => true, {
  'local-settings-get': async () => ({ ok: true, settings: await localSettings(await ownCompany()) }),
  'local-settings-set': async ({ settings }) => ({
    ok: true,
    settings: await storeLocalSettings(await ownCompany(), fieldsOf(settings)),
  }),
  'local-pos-rules-get': async () => posAndRules(await ownCompany()),
  async 'local-pos-rules-set'(message) {
    const company = await ownCompany();
    await savePosAndRule(company, message, storeLocalSettings);
    return posAndRules(company);
  },

  'local-item-map-get': async () => ({ ok: true, body: await localItemMapGet(await account()) }),
  'local-item-map-set': ({ params }) => setItemMapEntries([params]),
  'local-item-map-bulk': ({ params }) => setItemMapEntries(listOf(fieldsOf(params).items)),
  'local-item-code-op': async (message) =>
    message.op === 'hold'
      ? holdForItemCode(await codedQueue(), { id: asText(message.id), code: asText(message.code).trim() })
      : approveItemCode(message),

  'local-connect-list': async () => ({ ok: true, body: await connectList(await account()) }),
  /** Keeps what the owner entered, but no keys; a computer has yet to connect the system. */
  async 'local-connect-save'({ params }) {
    const company = await ownCompany();
    const settings = await resolveSettings(fieldsOf(params), company, async () => NO_KEYS);
    const isUnfinished = settings.saved?.status !== 'connected';
    const connection = rowOf({ ...settings, isUnfinished, credentials: NO_KEYS }, company);
    await changeRows(company, (rows) => [...rows.filter(({ kind }) => kind !== connection.kind), connection]);
    return { ok: true, body: { ok: true, step: 'connected', connection, info: {} } };
  },
  async 'local-connect-disconnect'({ params }) {
    const id = asText(fieldsOf(params).id);
    await changeRows(await ownCompany(), (rows) => rows.filter((row) => row.id !== id));
    return { ok: true, body: { ok: true } };
  },

  async 'vault-put-back'(message) {
    const answer = await putBack(message);
    await showQueue();
    return answer;
  },
});
