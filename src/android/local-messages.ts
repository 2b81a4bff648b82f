import { putBack } from '../backup/message-handlers';
import { linkedCompany } from '../company/linked-company';
import { connectList } from '../connect/connections/list';
import { changeRows } from '../connect/connections/rows';
import { resolveSettings, rowOf } from '../connect/connections/settings';
import { KEY_ACCOUNT } from '../core/account/account-record';
import { joinTables, messagesFrom } from '../core/message-table';
import { storeLocalSettings } from '../localfirst/settings';
import { settingsMessages } from '../localfirst/settings-messages';
import { fieldsOf } from '../shared/records';
import { storedRecord } from '../shared/storage';
import { asText } from '../shared/text';
import { codedQueue, showQueue } from './queue';

/** Settings and lists that the phone keeps as a computer does, so that the backup takes them from one to the other. */
export const localMessages = joinTables([
  settingsMessages(() => true, { save: storeLocalSettings, queue: codedQueue }),
  messagesFrom(() => true, {
    'local-connect-list': async () => ({
      ok: true,
      body: await connectList(await storedRecord(KEY_ACCOUNT)),
    }),
    /** Keeps what the owner entered, but no keys; a computer has yet to connect the system. */
    async 'local-connect-save'({ params }) {
      const company = await linkedCompany();
      const settings = await resolveSettings(fieldsOf(params), company, async () => null);
      if (!settings.ok) return settings;
      const isUnfinished = settings.saved?.status !== 'connected';
      const connection = rowOf({ ...settings, isUnfinished }, company);
      await changeRows(company, (rows) => [
        ...rows.filter(({ kind }) => kind !== connection.kind),
        connection,
      ]);
      return { ok: true, body: { ok: true, step: 'connected', connection, info: {} } };
    },
    async 'local-connect-disconnect'({ params }) {
      const id = asText(fieldsOf(params).id);
      await changeRows(await linkedCompany(), (rows) => rows.filter((row) => row.id !== id));
      return { ok: true, body: { ok: true } };
    },

    async 'vault-put-back'(message) {
      const answer = await putBack(message);
      await showQueue();
      return answer;
    },
  }),
]);
