import { openVatMonths, openYearMonths } from '../accounting/open-returns';
import { noteCutOffSync } from '../archive/job/resume';
import { registerArchiveSchedule } from '../archive/job/schedule';
import { archiveMessages } from '../archive/message-handlers';
import * as QuorvalenPortalArchive from '../archive/portal-archive';
import { backupMessages } from '../backup/message-handlers';
import { connectionMessages } from '../connect/connections/operations';
import * as QuorvalenConnectorFeed from '../connect/feed/connector-feed';
import * as QuorvalenConnectorOdoo from '../connect/odoo/connector-odoo';
import * as QuorvalenConnectPull from '../connect/pull/connect-pull';
import * as QuorvalenConnectorXlsx from '../connect/reader/spreadsheet';
import { connectMessages } from '../connect/relay';
import { uploadMessages } from '../connect/upload/operations';
import * as QuorvalenConnectorWoo from '../connect/woocommerce/connector-woo';
import { resumeAccountRuntime } from '../core/account/runtime';
import { coreMessages } from '../core/core-messages';
import { registerExtensionUpdate } from '../core/host-update/extension-update';
import { registerPinEntryPort } from '../core/host-update/pin-entries';
import { joinTables, type MessageTable } from '../core/message-table';
import { neighbours } from '../core/neighbours';
import { registerCore } from '../core/startup';
import { coreTaxationMessages } from '../core-taxation/message-handlers';
import { noteCutOffReading } from '../core-taxation/sync/progress';
import { itemCodeMessages } from '../item-codes/message-handlers';
import { reevaluateLocalQueueWithItemMap } from '../localfirst/item-codes/reevaluate';
import { localFirstMessages } from '../localfirst/message-handlers';
import { syncCustomerLocalRuntime } from '../localfirst/queue/runtime';
import * as QuorvalenStateSync from '../localfirst/state-sync/state-sync';
import { clearAll, QuorvalenPortalCred } from '../logins/login-store';
import { KEY_PORTAL_LOGIN, KEY_SAP_LOGIN } from '../logins/records';
import { loginMessages } from '../logins/saved-logins';
import { sampleMessages } from '../onboarding/sample-mode';
import { portalPanelMessages } from '../portal/panel-messages';
import { noteCutOffActivity, portalActivityMessages } from '../portal/tasks/activity';
import { queueMessages } from '../queue/message-handlers';
import { linkWithEmptyQueue } from '../queue/new-account';
import { remoteTokenCrypto } from '../remote-token/crypto';
import { remoteSigning, remoteTokenMessages, workerRemoteToken } from '../remote-token/message-handlers';
import { portalPageMayUseSavedPin } from '../runner/checks/portal-page';
import { isRunBusy, runnerKick } from '../runner/cycle/cycle';
import { runnerMessages } from '../runner/message-handlers';
import { feed, registerRunner } from '../runner/start';
import type { MessageType } from '../shared/messages';
import { quietly } from '../shared/quietly';
import { supportMessages } from '../support/message-handlers';
import { registerSupportNotices } from '../support/notice';
import { supportApplySummary, supportForget } from '../support/summary';

/** Every declared message has its answer here: without one this doesn't compile. */
const messages: MessageTable<MessageType> = joinTables([
  coreMessages,
  portalPanelMessages,
  loginMessages,
  connectMessages,
  connectionMessages,
  uploadMessages,
  archiveMessages,
  coreTaxationMessages,
  sampleMessages,
  queueMessages,
  localFirstMessages,
  itemCodeMessages,
  portalActivityMessages,
  runnerMessages,
  backupMessages,
  supportMessages,
  remoteTokenMessages,
]);

neighbours.runner = { kick: runnerKick, feed, isBusy: isRunBusy, portalPageMayUseSavedPin };
neighbours.queue = { linkWithEmptyQueue };
neighbours.support = { applySummary: supportApplySummary, forget: supportForget };
neighbours.localFirst = {
  keepsAll: false,
  syncRuntime: syncCustomerLocalRuntime,
  itemMapChanged: reevaluateLocalQueueWithItemMap,
};
neighbours.remoteToken = remoteSigning;
neighbours.loginStore = { keys: [KEY_PORTAL_LOGIN, KEY_SAP_LOGIN], clearAll };

Object.assign(globalThis, {
  QuorvalenPortalArchive,
  QuorvalenPortalCred,
  QuorvalenStateSync,
  QuorvalenConnectPull,
  QuorvalenConnectorOdoo,
  QuorvalenConnectorWoo,
  QuorvalenConnectorFeed,
  QuorvalenConnectorXlsx,
  QuorvalenRemoteToken: { ...workerRemoteToken, crypto: remoteTokenCrypto },
});

// The worker's whole start, in this order and in one pass: the browser hands the event that woke the
// worker only to listeners that are there when the pass ends.
registerCore(messages);
registerExtensionUpdate();
registerPinEntryPort();
registerSupportNotices();
registerArchiveSchedule({ vat: openVatMonths, annual: openYearMonths });
quietly(async () => {
  await noteCutOffActivity();
  await noteCutOffSync();
  await noteCutOffReading();
});
registerRunner();
resumeAccountRuntime();
