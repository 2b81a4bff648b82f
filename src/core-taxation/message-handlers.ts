/*
 * Ties each message name of the core taxation part to the function that answers it, in one table
 * made by ownPageMessages; it keeps no state and decides nothing about the requests itself.
 */
import { ownPageMessages } from '../core/message-table';
import { runSapDraftExecute } from './sync/draft-return';
import { runSapFetchDoc } from './sync/fetch-document';
import { runSapVatHistoryBackfill } from './sync/older-returns';
import { runSapSyncCancel } from './sync/pause-sync';
import { runSapOpenWorkspace, runSapSyncStatus } from './sync/portal-access';
import { runSapPhase1Sync } from './sync/run-sync';

export const coreTaxationMessages = ownPageMessages({
  'sap-sync-run': runSapPhase1Sync,
  'sap-sync-status': runSapSyncStatus,
  'sap-open-workspace': runSapOpenWorkspace,
  'sap-sync-cancel': runSapSyncCancel,
  'sap-sync-vat-history': runSapVatHistoryBackfill,
  'sap-draft-execute': runSapDraftExecute,
  'sap-fetch-doc': runSapFetchDoc,
});
