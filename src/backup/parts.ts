import { accountingParts } from '../accounting/backup-parts';
import { archivePart } from '../archive/backup-part';
import { ownRecords } from '../company/backup-part';
import { sourcesPart } from '../connect/connections/backup-part';
import { type ConnectionRow, KEY_CONNECT_CONNS } from '../connect/connections/records';
import { queueTablePart, settledPart } from '../localfirst/queue/backup-part';
import { modePart } from '../queue/mode';
import type { FurtherPart } from '../queue/parts';
import { KEY_Q_AUTO, KEY_Q_REASONED, KEY_Q_SKIPPED } from '../queue/records';
import { receiptChainsPart } from '../runner/receipts/backup-part';
import { type BackupPart, growingMaps, wholeRecords } from '../shared/backup-part';
import { listOf } from '../shared/records';
import { send } from '../shared/send';
import type { CompanyPrefix, StorageKey } from '../shared/storage';
import { WORKER_PARTS } from './worker-parts';

const TRIES = 3;
const isIncidental = () => true;

type Keeping =
  /** Says something of this device alone, or is made anew: no snapshot has it. */
  | 'stays'
  /** Has a part of its own, which says how it comes back. */
  | 'part'
  /** A saved login, which a snapshot holds beside the records: only this device opens its own form. */
  | 'login'
  /** A setting that comes back whole. */
  | 'whole'
  /** The same, of each company for itself. */
  | 'own'
  /** Stored by the system itself, or by a mere look at a view: an install that has no others is a fresh one. */
  | 'incidental';

type RecordName =
  | Exclude<Extract<StorageKey, `quorvalen_${string}`>, FurtherPart<string>>
  /** With the company's tax number behind it. */
  | CompanyPrefix;

/** Whether each record of the extension is backed up, and how: a new one needs its line here. */
export const RECORDS: Readonly<Record<RecordName, Keeping> & Record<string, Keeping>> = {
  // Account and device
  quorvalen_account: 'stays',
  quorvalen_sync_token: 'stays',
  quorvalen_link_notice: 'stays',
  quorvalen_link_verify: 'stays',
  quorvalen_consent_v2: 'stays',
  quorvalen_device_id: 'stays',
  quorvalen_broadcasts: 'stays',
  quorvalen_dismissed_broadcasts: 'stays',
  quorvalen_last_update: 'stays',
  quorvalen_extension_update: 'stays',
  quorvalen_dev_reload: 'stays',
  quorvalen_demo_state: 'stays',
  quorvalen_auto_backup_enabled: 'stays',
  quorvalen_auto_backup_meta: 'stays',
  quorvalen_locked_backup: 'stays',
  quorvalen_card_saved: 'stays',

  // Signing
  quorvalen_host_state: 'stays',
  quorvalen_host_policy: 'stays',
  quorvalen_host_hwid: 'stays',
  quorvalen_host_updating: 'stays',
  quorvalen_host_update: 'stays',
  quorvalen_host_update_lease: 'stays',
  quorvalen_pin_entry: 'stays',
  quorvalen_armed_pin: 'stays',
  quorvalen_focus_pin_at: 'stays',
  quorvalen_token_status: 'stays',
  quorvalen_digests: 'stays',
  quorvalen_halted: 'stays',
  quorvalen_sign_broken: 'stays',
  quorvalen_rt_identity: 'stays',
  quorvalen_rt_client_pair: 'stays',
  quorvalen_rt_peers: 'stays',
  quorvalen_rt_policy: 'stays',
  quorvalen_rt_pending_approvals: 'stays',
  quorvalen_rt_nonces: 'stays',
  quorvalen_rt_audit_log: 'stays',

  // Companies
  quorvalen_company_profile: 'own',
  quorvalen_local_settings: 'own',
  quorvalen_settings_owner: 'stays',
  quorvalen_tax_number_companies: 'stays',
  quorvalen_portal_rin_verified: 'stays',
  quorvalen_active_acc_rin: 'incidental',
  quorvalen_local_cdk: 'part',
  quorvalen_server_copies_: 'stays',
  quorvalen_key_trouble: 'stays',
  quorvalen_last_invite: 'stays',

  // Invoices
  quorvalen_submitted: 'part',
  quorvalen_submitted_history: 'part',
  quorvalen_pos_chains: 'part',
  quorvalen_run: 'stays',
  quorvalen_run_lock: 'stays',
  quorvalen_local_queue: 'part',
  quorvalen_q_items: 'part',
  quorvalen_q_items_painter: 'stays',
  quorvalen_left_behind: 'stays',
  quorvalen_q_sync: 'stays',
  quorvalen_q_cursor: 'stays',
  quorvalen_q_notified: 'stays',
  quorvalen_q_approve_wait: 'stays',
  quorvalen_q_autoretried: 'stays',
  quorvalen_q_resign: 'stays',
  quorvalen_q_skipped: 'part',
  quorvalen_q_reasoned: 'part',
  quorvalen_q_autoapproved: 'part',
  quorvalen_q_filter: 'incidental',
  quorvalen_mode: 'part',
  quorvalen_mode_companies: 'stays',
  quorvalen_connector_rules: 'own',

  // Connected systems and item codes
  quorvalen_connect_conns: 'part',
  quorvalen_connect_sources: 'part',
  quorvalen_connect_secrets: 'part',
  quorvalen_connect_received: 'stays',
  quorvalen_connect_uploads: 'own',
  quorvalen_connect_mappings: 'own',
  quorvalen_connect_ui: 'incidental',
  quorvalen_local_item_map: 'part',
  quorvalen_item_codes: 'incidental',
  quorvalen_portal_code_requests: 'whole',
  quorvalen_portal_codes_cache: 'whole',
  quorvalen_receipt_settings: 'whole',
  quorvalen_code_events: 'stays',

  // The portals
  quorvalen_portal_cred: 'login',
  quorvalen_sap_cred: 'login',
  quorvalen_portal_live: 'stays',
  quorvalen_portal_activity: 'stays',
  quorvalen_archive_: 'part',
  quorvalen_archive_auto_sync: 'incidental',
  quorvalen_archive_sync_job: 'stays',
  quorvalen_archive_sync_progress: 'stays',
  quorvalen_archive_sync_tab: 'stays',
  quorvalen_month_completeness: 'stays',
  quorvalen_sap_sync_progress: 'stays',
  quorvalen_sap_draft_step: 'stays',

  // The books of each company
  quorvalen_cpa_companies: 'part',
  quorvalen_acc_tab: 'incidental',
  quorvalen_acc_period: 'incidental',
  quorvalen_manual_docs_: 'part',
  quorvalen_expenses_: 'part',
  quorvalen_assets_: 'part',
  quorvalen_wht41_: 'part',
  quorvalen_wht41_ov_: 'part',
  quorvalen_payments_: 'part',
  quorvalen_employees_: 'part',
  quorvalen_sap_ov_: 'part',
  quorvalen_sap_sync_: 'part',
  quorvalen_sap_alert_state_: 'part',
  quorvalen_addr_overrides_: 'part',
  quorvalen_filings_: 'part',
  quorvalen_acc_prefs_: 'part',

  // The owner's talk with the maker, and what the pages have shown
  quorvalen_support: 'stays',
  quorvalen_support_notified: 'stays',
  quorvalen_support_open: 'stays',
  quorvalen_support_notice_seen: 'stays',
  quorvalen_feedback_hint_seen: 'stays',
  quorvalen_welcome: 'incidental',
};

const kept = (keeping: Keeping) =>
  Object.keys(RECORDS).filter((name) => RECORDS[name] === keeping) as StorageKey[];

/** Everything that a snapshot takes, in the order in which it is put back. */
export const PARTS: readonly BackupPart[] = [
  settledPart,
  receiptChainsPart,
  ...WORKER_PARTS.map(putBackByWorker),
  queueTablePart,
  growingMaps([KEY_Q_REASONED, KEY_Q_SKIPPED], { isIncidental }),
  ownRecords([KEY_Q_AUTO], { isIncidental, merge: (given, stored) => ({ ...given, ...stored }) }),
  ownRecords(kept('own')),
  sourcesPart,
  modePart,
  wholeRecords(kept('whole')),
  // A poll that brought nothing changes nothing but its time.
  wholeRecords([KEY_CONNECT_CONNS], {
    essence: ({ [KEY_CONNECT_CONNS]: rows }) =>
      (listOf(rows) as ConnectionRow[]).map(({ last_sync_at: _, last_error: __, ...row }) => row),
  }),
  wholeRecords(kept('incidental'), { isIncidental }),
  ...accountingParts,
  archivePart,
];

export function partOf(key: string): BackupPart | undefined {
  return PARTS.find((part) => part.covers(key));
}

/** Whether a change of the record is one of the owner's data: then it is time for a snapshot. */
export function isOwnersData(key: string): boolean {
  const part = partOf(key);
  return RECORDS[key] === 'login' || (part !== undefined && !part.isIncidental?.(key));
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
