import { linkedCompany } from '../company/linked-company';
import { KEY_ACCOUNT } from '../core/account/account-record';
import { messagesFrom } from '../core/message-table';
import type { Sender } from '../shared/platform';
import { fieldsOf, listOf } from '../shared/records';
import { storedRecord } from '../shared/storage';
import { asText } from '../shared/text';
import { holdForItemCode } from './item-codes/hold';
import { approveItemCode, localItemMapGet, setItemMapEntries } from './item-codes/map';
import type { LocalQueueAdapter } from './queue/adapter';
import { localSettings, posAndRules, type saveLocalSettings, savePosAndRule } from './settings';

interface Keeper {
  save: typeof saveLocalSettings;
  /** Whose invoices wait for item codes; null where this device keeps none. */
  queue(): Promise<Pick<LocalQueueAdapter, 'updateAll'> | null>;
}

/** Settings and item codes, which a phone keeps as a computer does. */
export const settingsMessages = (mayBeSentBy: (sender: Sender) => boolean, { save, queue }: Keeper) =>
  messagesFrom(mayBeSentBy, {
    'local-settings-get': async () => ({ ok: true, settings: await localSettings(await linkedCompany()) }),
    'local-settings-set': async ({ settings }) => ({
      ok: true,
      settings: await save(await linkedCompany(), fieldsOf(settings)),
    }),
    'local-pos-rules-get': async () => posAndRules(await linkedCompany()),
    async 'local-pos-rules-set'(message) {
      const company = await linkedCompany();
      await savePosAndRule(company, message, save);
      return posAndRules(company);
    },

    'local-item-map-get': async () => ({
      ok: true,
      body: await localItemMapGet(await storedRecord(KEY_ACCOUNT)),
    }),
    'local-item-map-set': ({ params }) => setItemMapEntries([params]),
    'local-item-map-bulk': ({ params }) => setItemMapEntries(listOf(fieldsOf(params).items)),
    'local-item-code-op': async (message) =>
      message.op === 'hold'
        ? holdForItemCode(await queue(), { id: asText(message.id), code: asText(message.code).trim() })
        : approveItemCode(message),
  });
