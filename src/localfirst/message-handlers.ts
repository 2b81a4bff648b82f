import { linkedCompany } from '../company/linked-company';
import { type AccountRecord, isCustomerLocalAccount, KEY_ACCOUNT } from '../core/account/account-record';
import { joinTables, ownPageMessages } from '../core/message-table';
import { isOwnExtensionPage } from '../core/senders';
import type { Failure } from '../shared/messages';
import { fieldsOf, numberOf, textOf } from '../shared/records';
import { storedRecord } from '../shared/storage';
import { asText } from '../shared/text';
import { editInvoice } from './invoice/edit-invoice';
import { createQuickInvoice } from './invoice/quick-invoice';
import { ensureLocalAdapterForAccount, localAdapterOf } from './queue/runtime';
import { withChangeSeen } from './queue/source-change';
import { saveLocalSettings } from './settings';
import { settingsMessages } from './settings-messages';
import { exportHandover, purgeServerData } from './sharing/company-data';
import {
  acceptInvite,
  confirmDevice,
  createInvite,
  createRecoveryCode,
  leaveOthers,
  recoverKey,
} from './sharing/key-sharing';

const ownMessages = ownPageMessages({
  'local-handover-export': exportHandover,
  'local-purge-server': purgeServerData,
  'local-recovery-create': async () => createRecoveryCode(await linkedCompany()),
  'local-recovery-restore': async ({ code }) => recoverKey(await linkedCompany(), asText(code)),
  'local-key-alone': async () => leaveOthers(await linkedCompany()),
  'local-device-confirm': async ({ code, peer_pub_b64 }) =>
    confirmDevice(await linkedCompany(), asText(code), textOf(peer_pub_b64)),
  'local-invite-create': async () => createInvite(await linkedCompany()),
  'local-invite-accept': async ({ url, fragment, wrapped_b64, epoch }) =>
    acceptInvite(await linkedCompany(), (textOf(url) || textOf(fragment)).trim(), {
      wrapped_b64: textOf(wrapped_b64),
      epoch: numberOf(epoch) ?? 1,
    }),

  'local-invoice-edit': ({ id, patch }) =>
    ofLocalAccount((owner) => editInvoice(owner, asText(id).trim(), fieldsOf(patch))),
  'local-source-seen': ({ id }) =>
    ofLocalAccount(async (owner) => {
      await ensureLocalAdapterForAccount(owner).updateItem(asText(id), (item) => ({
        ok: true,
        item: withChangeSeen(item),
      }));
      return { ok: true as const };
    }),
  'local-quick-invoice-create': ({ invoice, approve_now, sign_now }) =>
    ofLocalAccount((owner) =>
      createQuickInvoice(owner, fieldsOf(invoice), {
        approval: approve_now === true,
        run: sign_now === true,
      }),
    ),
});

/** What the pages ask about the invoices and settings that this device keeps itself. */
export const localFirstMessages = joinTables([
  settingsMessages(isOwnExtensionPage, {
    save: saveLocalSettings,
    queue: async () => localAdapterOf(await storedRecord(KEY_ACCOUNT)),
  }),
  ownMessages,
]);

/** The table of any other account shows the server's invoices, and must go on showing them. */
async function ofLocalAccount<T>(task: (owner: AccountRecord) => Promise<T>): Promise<T | Failure> {
  const owner = await storedRecord(KEY_ACCOUNT);
  return owner && isCustomerLocalAccount(owner) ? task(owner) : { ok: false, error: 'NOT_CUSTOMER_LOCAL' };
}
