import { type Company, companyOf } from '../company/company';
import { type AccountRecord, isCustomerLocalAccount, KEY_ACCOUNT } from '../core/account/account-record';
import { ownPageMessages } from '../core/message-table';
import type { Failure } from '../shared/messages';
import { fieldsOf, listOf, numberOf, textOf } from '../shared/records';
import { storedRecord } from '../shared/storage';
import { asText } from '../shared/text';
import { editInvoice } from './invoice/edit-invoice';
import { createQuickInvoice } from './invoice/quick-invoice';
import { holdForItemCode } from './item-codes/hold';
import { approveItemCode, localItemMapGet, setItemMapEntries } from './item-codes/map';
import { localAdapterOf } from './queue/runtime';
import { localSettings, posAndRules, saveLocalSettings, savePosAndRule } from './settings';
import { exportHandover, purgeServerData } from './sharing/company-data';
import {
  acceptInvite,
  confirmDevice,
  createInvite,
  createRecoveryCode,
  leaveOthers,
  restoreKey,
} from './sharing/key-sharing';

/** What the pages ask about the invoices and settings that this device keeps itself. */
export const localFirstMessages = ownPageMessages({
  'local-settings-get': async () => ({ ok: true, settings: await localSettings(await company()) }),
  'local-settings-set': async ({ settings }) => ({
    ok: true,
    settings: await saveLocalSettings(await company(), fieldsOf(settings)),
  }),
  'local-pos-rules-get': async () => posAndRules(await company()),
  async 'local-pos-rules-set'(message) {
    const owner = await company();
    await savePosAndRule(owner, message);
    return posAndRules(owner);
  },

  'local-handover-export': exportHandover,
  'local-purge-server': purgeServerData,
  'local-recovery-create': async () => createRecoveryCode(await company()),
  'local-recovery-restore': async ({ code }) => restoreKey(await company(), asText(code)),
  'local-key-alone': async () => leaveOthers(await company()),
  'local-device-confirm': async ({ code, peer_pub_b64 }) =>
    confirmDevice(await company(), asText(code), textOf(peer_pub_b64)),
  'local-invite-create': async () => createInvite(await company()),
  'local-invite-accept': async ({ url, fragment, wrapped_b64, epoch }) =>
    acceptInvite(await company(), (textOf(url) || textOf(fragment)).trim(), {
      wrapped_b64: textOf(wrapped_b64),
      epoch: numberOf(epoch) ?? 1,
    }),

  'local-item-map-get': async () => ({ ok: true, body: await localItemMapGet(await account()) }),
  'local-item-map-set': ({ params }) => setItemMapEntries([params]),
  'local-item-map-bulk': ({ params }) => setItemMapEntries(listOf(fieldsOf(params).items)),
  'local-item-code-op': async (message) =>
    message.op === 'hold'
      ? holdForItemCode(await localAdapterOf(await account()), {
          id: asText(message.id),
          code: asText(message.code).trim(),
        })
      : approveItemCode(message),

  'local-invoice-edit': ({ id, patch }) =>
    ofLocalAccount((owner) => editInvoice(owner, asText(id).trim(), fieldsOf(patch))),
  'local-quick-invoice-create': ({ invoice, approve_now, sign_now }) =>
    ofLocalAccount((owner) =>
      createQuickInvoice(owner, fieldsOf(invoice), {
        approval: approve_now === true,
        run: sign_now === true,
      }),
    ),
});

function account(): Promise<AccountRecord | undefined> {
  return storedRecord(KEY_ACCOUNT);
}

async function company(): Promise<Company> {
  return companyOf(await account());
}

/** The table of any other account shows the server's invoices, and must go on showing them. */
async function ofLocalAccount<T>(task: (owner: AccountRecord) => Promise<T>): Promise<T | Failure> {
  const owner = await account();
  return owner && isCustomerLocalAccount(owner) ? task(owner) : { ok: false, error: 'NOT_CUSTOMER_LOCAL' };
}
