import { accountingParts } from '../accounting/backup-parts';
import { KEY_ACC_PERIOD, KEY_ACC_TAB } from '../accounting/records';
import { archivePart } from '../archive/backup-part';
import { KEY_ARCHIVE_AUTO_CFG } from '../archive/records';
import { ownRecords } from '../company/backup-part';
import { KEY_COMPANY_PROFILE } from '../company/company-profile';
import { KEY_ACTIVE_COMPANY } from '../company/records';
import { KEY_LOCAL_SETTINGS } from '../company/settings-record';
import { sourcesPart } from '../connect/connections/backup-part';
import { type ConnectionRow, KEY_CONNECT_CONNS } from '../connect/connections/records';
import { KEY_CONNECT_UPLOADS } from '../connect/upload/recent';
import { KEY_UPLOAD_MAPPINGS } from '../connect/upload/saved-mappings';
import { KEY_ITEM_CODES } from '../item-codes/records';
import { KEY_CODE_REQUESTS } from '../item-codes/requests/records';
import { queueTablePart, settledPart } from '../localfirst/queue/backup-part';
import { KEY_PORTAL_LOGIN, KEY_SAP_LOGIN } from '../logins/records';
import { KEY_CONNECT_UI } from '../navigation/connect-ui';
import { modePart } from '../queue/mode';
import { KEY_CONNECTOR_RULES, KEY_Q_AUTO, KEY_Q_REASONED, KEY_Q_SKIPPED } from '../queue/records';
import { receiptChainsPart } from '../runner/receipts/backup-part';
import { type BackupPart, growingMaps, wholeRecords } from '../shared/backup-part';
import { listOf } from '../shared/records';
import { send } from '../shared/send';
import { WORKER_PARTS } from './worker-parts';

const TRIES = 3;
const isIncidental = () => true;

/** Everything that a snapshot takes, in the order in which it is put back. */
export const PARTS: readonly BackupPart[] = [
  settledPart,
  receiptChainsPart,
  ...WORKER_PARTS.map(putBackByWorker),
  queueTablePart,
  growingMaps([KEY_Q_REASONED, KEY_Q_SKIPPED], { isIncidental }),
  ownRecords([KEY_Q_AUTO], { isIncidental, merge: (given, stored) => ({ ...given, ...stored }) }),
  ownRecords([
    KEY_LOCAL_SETTINGS,
    KEY_CONNECTOR_RULES,
    KEY_COMPANY_PROFILE,
    KEY_CONNECT_UPLOADS,
    KEY_UPLOAD_MAPPINGS,
  ]),
  sourcesPart,
  modePart,
  wholeRecords([KEY_CODE_REQUESTS, 'quorvalen_portal_codes_cache', 'quorvalen_receipt_settings']),
  // A poll that brought nothing changes nothing but its time.
  wholeRecords([KEY_CONNECT_CONNS], {
    essence: ({ [KEY_CONNECT_CONNS]: rows }) =>
      (listOf(rows) as ConnectionRow[]).map(({ last_sync_at: _, last_error: __, ...row }) => row),
  }),
  // Stored by the system itself, or by a mere look at a view: an install that has no others is a fresh one.
  wholeRecords(
    [
      KEY_ARCHIVE_AUTO_CFG,
      KEY_ITEM_CODES,
      KEY_CONNECT_UI,
      KEY_ACTIVE_COMPANY,
      'quorvalen_welcome',
      KEY_ACC_TAB,
      KEY_ACC_PERIOD,
      'quorvalen_q_filter',
    ],
    { isIncidental },
  ),
  ...accountingParts,
  archivePart,
];

export function partOf(key: string): BackupPart | undefined {
  return PARTS.find((part) => part.covers(key));
}

/** Whether a change of the record is one of the owner's data: then it is time for a snapshot. */
export function isOwnersData(key: string): boolean {
  const part = partOf(key);
  const isLogin = key === KEY_PORTAL_LOGIN || key === KEY_SAP_LOGIN;
  return isLogin || (part !== undefined && !part.isIncidental?.(key));
}

function putBackByWorker(part: BackupPart): BackupPart {
  return {
    ...part,
    async putBack(records, replace) {
      for (let tries = 1; ; tries++) {
        const answer = await send('vault-put-back', { records, replace });
        if (answer?.ok) return;
        // The worker may end in the middle; the next message starts it anew.
        if (answer || tries === TRIES) throw new Error(answer?.error ?? 'NO_RESPONSE');
      }
    },
  };
}
