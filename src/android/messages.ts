import { callVaultBackupCloud } from '../backup/relay';
import { joinTables, type MessageTable, messagesFrom } from '../core/message-table';
import { clearHalt } from '../core/sign-gate/clear-halt';
import { KEY_CODE_EVENTS } from '../item-codes/requests/records';
import { sampleMessages } from '../onboarding/sample-mode';
import { KEY_PORTAL_ACTIVITY } from '../portal/tasks/activity-record';
import { setMode } from '../queue/mode';
import { accountRelay } from '../remote-token/account-relay';
import { remoteToken } from '../remote-token/operations';
import type { MessageType } from '../shared/messages';
import { NOT_ON_PHONE } from '../shared/not-on-phone';
import { fieldsOf, listOf, textOf } from '../shared/records';
import { localArea, storageRemove } from '../shared/storage';
import { asText } from '../shared/text';
import { linkedSender } from '../support/linked-sender';
import { feedbackSend, supportFile, supportGet, supportList, supportReply } from '../support/protocol';
import { absentMessages } from './absent';
import { accountMessages } from './account-messages';
import type { AndroidBridge } from './bridge';
import { localMessages } from './local-messages';
import { createInvoice, decideAll, editInvoice, noteSourceSeen, showQueue } from './queue';

const anySender = () => true;

const queueMessages = messagesFrom(anySender, {
  'q-sync': async () => ({ ok: true, local: true, total: await showQueue() }),
  'q-approve': ({ ids }) => decideAll('approve', listOf(ids).map(asText)),
  'q-reject': ({ ids }) => decideAll('reject', listOf(ids).map(asText)),
  'set-mode': async ({ mode }) => ({ ok: true, mode: await setMode(mode) }),
  'local-invoice-edit': ({ id, patch }) => editInvoice(asText(id), fieldsOf(patch)),
  'local-source-seen': ({ id }) => noteSourceSeen(asText(id)),
  'local-quick-invoice-create': ({ invoice, approve_now }) =>
    createInvoice(fieldsOf(invoice), approve_now === true),
});

/** The server's refusal of the token is for the next check-in to judge. */
const sender = () => linkedSender(async () => null);

const supportMessages = (version: string) =>
  messagesFrom(anySender, {
    'feedback-send': async ({ feedback }) => feedbackSend(await sender(), feedback, version),
    'support-list': async () => supportList(await sender()),
    'support-get': async ({ id }) => supportGet(await sender(), id),
    'support-reply': async (message) => supportReply(await sender(), message),
    'support-file': async ({ id }) => supportFile(await sender(), id),
  });

/** A phone signs for nobody, and has nothing signed: a pair would promise what it can't do. */
const remote = remoteToken(accountRelay, null);
const PAIRING: readonly unknown[] = ['pair_create', 'pair_join'];

const recordMessages = messagesFrom(anySender, {
  'local-remote-token': async (message) =>
    PAIRING.includes(message.op) ? NOT_ON_PHONE : remote.handleWorkerOp(message),
  'clear-halt': clearHalt,
  'vault-backup-cloud': callVaultBackupCloud,
  async 'portal-activity-dismiss'() {
    await storageRemove(localArea(), [KEY_PORTAL_ACTIVITY]);
    return { ok: true };
  },
  async 'portal-code-events-clear'() {
    await storageRemove(localArea(), [KEY_CODE_EVENTS]);
    return { ok: true };
  },
});

/**
 * What the pages ask of the worker is answered in the page, since the app has none. Every declared message has
 * its answer here, too: without one this doesn't compile.
 */
export function phoneMessages(bridge: AndroidBridge, version: string) {
  const table: MessageTable<MessageType> = joinTables([
    absentMessages,
    queueMessages,
    recordMessages,
    localMessages,
    sampleMessages,
    supportMessages(version),
    accountMessages(bridge),
  ]);
  const entries = new Map(Object.entries(table));
  return async (message: unknown): Promise<unknown> => {
    const type = textOf(fieldsOf(message).type);
    if (!type) return { ok: false, error: 'INVALID_MESSAGE' };
    const entry = entries.get(type);
    // A page of another version may tell of something that this one doesn't know.
    return entry ? entry.handle(message as object, {}) : { ok: true };
  };
}
