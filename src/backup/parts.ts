import { joinedCompanies } from '../accounting/joined-books';
import { JOINED_BOOKS } from '../accounting/joined-records';
import { archivePart, joinedSchedules } from '../archive/backup-part';
import { joinedOwnRecord } from '../company/backup-part';
import { joinedProfiles } from '../company/company-profile';
import { joinedLocalSettings } from '../company/settings-record';
import { connectionsPart, sourcesPart } from '../connect/connections/backup-part';
import { joinedUploads } from '../connect/upload/recent';
import { joinedMappings } from '../connect/upload/saved-mappings';
import { queueTablePart, settledPart } from '../localfirst/queue/backup-part';
import { modePart, rulesPart } from '../queue/approval/backup-part';
import type { FurtherPart } from '../queue/parts';
import { receiptChainsPart } from '../runner/receipts/backup-part';
import {
  type BackupPart,
  entryByEntry,
  hereFirst,
  type Join,
  type JoinedMarks,
  joinedRecord,
  latest,
} from '../shared/backup-part';
import { send } from '../shared/send';
import type { CompanyPrefix, CompanyRecords, StorageKey, StoredRecords } from '../shared/storage';
import { WORKER_PARTS } from './worker-parts';

const TRIES = 3;

type Keeping<R> =
  /** Says something of this device alone, or is made anew: no snapshot has it. */
  | 'stays'
  /** A saved login, which a snapshot holds beside the records: only this device opens its own form. */
  | 'login'
  | Joined<R>
  /** Its area says how it comes back. */
  | BackupPart;

interface Joined<R> extends JoinedMarks {
  join(here: R | undefined, given: R): R | Promise<R>;
  /** Each company has its own. */
  isOwn?: true;
}

const whole = <R>(join: Join<R>): Joined<R> => ({ join });
/** Where the later state of each entry stands, whichever device has it. */
const entries = <R>(join: Join<R>): Joined<R> => ({ join, byEntry: true });
const own = <R>(join: Join<R>): Joined<R> => ({ join, isOwn: true });
/** Stored by the system itself, or by a mere look at a view: an install that has no others is a fresh one. */
const incidental = <R>(join: Join<R>): Joined<R> => ({ join, isIncidental: () => true });
const growing = <R>(join: Join<R>): Joined<R> => ({ ...incidental(join), onlyGrows: true });

type RecordName = Exclude<Extract<StorageKey, `quorvalen_${string}`>, FurtherPart<string>>;
type Table = { [K in RecordName]: Keeping<StoredRecords[K]> } & {
  /** With the company's tax number behind it. */
  [K in CompanyPrefix]: Keeping<CompanyRecords[K]>;
};

const submissions = putBackByWorker(WORKER_PARTS.submissions);
const companyKey = putBackByWorker(WORKER_PARTS.companyKey);

/**
 * Whether each record of the extension is backed up, and what becomes of it where its owner has gone on: a new one needs
 * its line here. They come back in this order. What was entered comes before the queue: a restore that is cut off in
 * between leaves nothing to be entered twice. What was approved by itself comes before the leave for that: it never is
 * again.
 */
export const RECORDS: Readonly<Table & Record<string, Keeping<unknown>>> = {
  // Account and device
  quorvalen_account: 'stays',
  quorvalen_sync_token: 'stays',
  quorvalen_link_notice: 'stays',
  quorvalen_link_verify: 'stays',
  quorvalen_consent_v2: 'stays',
  quorvalen_device_id: 'stays',
  quorvalen_clock_gap: 'stays',
  quorvalen_broadcasts: 'stays',
  quorvalen_dismissed_broadcasts: 'stays',
  quorvalen_last_update: 'stays',
  quorvalen_extension_update: 'stays',
  quorvalen_written_at: 'stays',
  quorvalen_half_invoice_: 'stays',
  quorvalen_half_document_: 'stays',
  quorvalen_dev_reload: 'stays',
  quorvalen_demo_state: 'stays',
  quorvalen_auto_backup_enabled: 'stays',
  quorvalen_auto_backup_meta: 'stays',
  quorvalen_locked_backup: 'stays',
  quorvalen_backup_origins: 'stays',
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
  quorvalen_call: 'stays',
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
  quorvalen_company_profile: own(joinedProfiles),
  quorvalen_local_settings: own(joinedLocalSettings),
  quorvalen_settings_owner: 'stays',
  quorvalen_tax_number_companies: 'stays',
  quorvalen_portal_rin_verified: 'stays',
  quorvalen_active_acc_rin: incidental(hereFirst),
  quorvalen_local_cdk: companyKey,
  quorvalen_server_copies_: 'stays',
  quorvalen_key_trouble: 'stays',
  quorvalen_last_invite: 'stays',

  // Invoices
  quorvalen_submitted: submissions,
  quorvalen_submitted_history: submissions,
  quorvalen_pos_chains: receiptChainsPart,
  quorvalen_run: 'stays',
  quorvalen_run_lock: 'stays',
  quorvalen_q_autoapproved: { ...growing(entryByEntry), isOwn: true },
  quorvalen_mode: modePart,
  quorvalen_connector_rules: rulesPart,
  quorvalen_local_queue: putBackByWorker(WORKER_PARTS.localQueue),
  quorvalen_q_items: queueTablePart,
  quorvalen_q_items_painter: 'stays',
  quorvalen_left_behind: 'stays',
  quorvalen_q_sync: 'stays',
  quorvalen_q_cursor: 'stays',
  quorvalen_q_notified: 'stays',
  quorvalen_q_approve_wait: 'stays',
  quorvalen_q_outdated: 'stays',
  quorvalen_q_autoretried: 'stays',
  quorvalen_q_resign: 'stays',
  quorvalen_q_skipped: growing(entryByEntry),
  quorvalen_q_reasoned: growing(entryByEntry),
  quorvalen_q_filter: incidental(hereFirst),
  quorvalen_mode_companies: 'stays',

  // Connected systems and item codes
  quorvalen_connect_conns: connectionsPart,
  quorvalen_connect_sources: sourcesPart,
  quorvalen_connect_secrets: companyKey,
  quorvalen_connect_received: 'stays',
  quorvalen_connect_uploads: own(joinedUploads),
  quorvalen_connect_mappings: own(joinedMappings),
  quorvalen_connect_ui: incidental(hereFirst),
  quorvalen_local_item_map: putBackByWorker(WORKER_PARTS.itemMap),
  quorvalen_item_codes: incidental(latest('at')),
  quorvalen_portal_code_requests: whole(hereFirst),
  // Older versions stored these.
  quorvalen_portal_codes_cache: whole(hereFirst),
  quorvalen_receipt_settings: whole<object>(entryByEntry),
  quorvalen_code_events: 'stays',

  // The portals
  quorvalen_portal_cred: 'login',
  quorvalen_sap_cred: 'login',
  quorvalen_portal_live: 'stays',
  quorvalen_portal_activity: 'stays',
  quorvalen_archive_: archivePart,
  quorvalen_archive_auto_sync: incidental(joinedSchedules),
  quorvalen_archive_sync_job: 'stays',
  quorvalen_archive_sync_progress: 'stays',
  quorvalen_archive_sync_tab: 'stays',
  quorvalen_month_completeness: 'stays',
  quorvalen_sap_sync_progress: 'stays',
  quorvalen_sap_draft_step: 'stays',

  // The books of each company
  quorvalen_cpa_companies: entries(joinedCompanies),
  quorvalen_acc_tab: incidental(hereFirst),
  quorvalen_acc_period: incidental(hereFirst),
  quorvalen_manual_docs_: entries(JOINED_BOOKS.quorvalen_manual_docs_),
  quorvalen_expenses_: entries(JOINED_BOOKS.quorvalen_expenses_),
  quorvalen_assets_: entries(JOINED_BOOKS.quorvalen_assets_),
  quorvalen_wht41_ov_: entries(JOINED_BOOKS.quorvalen_wht41_ov_),
  quorvalen_wht41_: entries(JOINED_BOOKS.quorvalen_wht41_),
  quorvalen_payments_: entries(JOINED_BOOKS.quorvalen_payments_),
  quorvalen_employees_: entries(JOINED_BOOKS.quorvalen_employees_),
  quorvalen_sap_ov_: entries(JOINED_BOOKS.quorvalen_sap_ov_),
  quorvalen_sap_sync_: whole(JOINED_BOOKS.quorvalen_sap_sync_),
  quorvalen_sap_alert_state_: whole(JOINED_BOOKS.quorvalen_sap_alert_state_),
  quorvalen_addr_overrides_: entries(JOINED_BOOKS.quorvalen_addr_overrides_),
  quorvalen_filings_: entries(JOINED_BOOKS.quorvalen_filings_),
  quorvalen_acc_prefs_: entries(JOINED_BOOKS.quorvalen_acc_prefs_),

  // The owner's talk with the maker, and what the pages have shown
  quorvalen_support: 'stays',
  quorvalen_support_notified: 'stays',
  quorvalen_support_open: 'stays',
  quorvalen_support_notice_seen: 'stays',
  quorvalen_feedback_hint_seen: 'stays',
  quorvalen_welcome: incidental(entryByEntry),
};

/** Everything that a snapshot takes. */
export const PARTS: readonly BackupPart[] = [
  ...new Set([
    settledPart,
    ...Object.entries(RECORDS).flatMap(([name, keeping]) => partFor(name, keeping) ?? []),
  ]),
];

function partFor(name: string, keeping: Keeping<unknown>): BackupPart | null {
  if (typeof keeping === 'string') return null;
  if ('putBack' in keeping) return keeping;
  const { join, isOwn, ...marks } = keeping;
  if (!isOwn) return joinedRecord(name, join, marks);
  return joinedOwnRecord(name as StorageKey, join as Join<StoredRecords[StorageKey]>, marks);
}

export function partOf(key: string): BackupPart | undefined {
  return RECORDS[key] === 'stays' ? undefined : PARTS.find((part) => part.covers(key));
}

/** Whether a change of the record is one of the owner's data: then it is time for a snapshot. */
export function isOwnersData(key: string): boolean {
  const part = partOf(key);
  return RECORDS[key] === 'login' || (part !== undefined && !part.isIncidental?.(key));
}

function putBackByWorker(part: BackupPart): BackupPart {
  return {
    ...part,
    async putBack(records, replace, known) {
      for (let tries = 1; ; tries++) {
        const answer = await send('vault-put-back', {
          records,
          replace,
          ...(known && { known: { here: [...known.here], there: [...known.there] } }),
        });
        if (answer?.ok) return;
        // The worker may end in the middle; the next message starts it anew.
        if (answer || tries === TRIES) throw new Error(answer?.error ?? 'NO_RESPONSE');
      }
    },
  };
}
