import { compareVersions } from '../../core/host-update/versions';
import type { SubmittedRecord } from '../../submissions/records';
import type { QueuedInvoice } from '../invoice-queue';
import type { QueueItem, ReasonMarker } from '../records';
import { alwaysApprovable } from './sources';

/** What the running version may do once about an invoice that failed under another. */

/** After these failures nothing had been submitted. */
const PRESIGN_FAIL_CODES: readonly string[] = [
  'PORTAL_VALIDATION',
  'VERIFY_FAILED',
  'PORTAL_REFUSED',
  'PORTAL_REJECTED',
  'DRAFT_EXISTS_IN_PORTAL',
];
/** Attempts of one version to read the portal's reasons that may stay without an answer. */
const REASON_TRIES = 3;

/** `retriedBy`: the version that has tried this item again by itself. */
export function autoRetryWanted(
  item: QueueItem,
  running: string,
  record: SubmittedRecord | undefined,
  retriedBy: string | undefined,
): boolean {
  const { status, problems = [], error_text = '', error_client_version: failedBy = '' } = item;
  const isOwners = item.legacy || item.unlisted || problems.length > 0 || !alwaysApprovable(item);
  if (!running || retriedBy === running || isOwners) return false;
  const isOlder = compareVersions(failedBy, running) < 0;
  if (status === 'invalid') return isOlder && isSignatureFault(error_text) && !mayStandOnPortal(record);
  if (status !== 'failed' || record?.state) return false;
  const code = failCode(error_text);
  // Its cause is the shape in which a version builds the document, so any other version may try.
  if (code === 'PORTAL_VALIDATION') return failedBy !== running;
  return code !== '' && isOlder;
}

/** The portal refused the document for its signature: the validator's name, or its number standing alone. */
export function isSignatureFault(reasons: string): boolean {
  return /signature validator|(?<!\d)4043(?!\d)/i.test(reasons);
}

function mayStandOnPortal(record: SubmittedRecord | undefined): boolean {
  return record !== undefined && !(record.state === 'submitted' && record.final === 'invalid');
}

/** The code at the start of a failure's text, when it is one after which nothing was submitted. */
function failCode(text: string): string {
  const code = /^[\s"'“”]*([A-Z][A-Z_]+)(?![A-Za-z0-9_])/.exec(text)?.[1] ?? '';
  return PRESIGN_FAIL_CODES.includes(code) ? code : '';
}

/**
 * Whether this version should read the portal's reasons for an invalid invoice: an older one reported
 * the bare verdict.
 */
export function reasonsWanted(
  item: QueuedInvoice,
  running: string,
  marker: ReasonMarker | undefined,
): boolean {
  if (!running || item.legacy || item.status !== 'invalid' || !item.eta_uuid) return false;
  if (!isBareVerdict(item.error_text ?? '')) return false;
  if (typeof marker !== 'object') return marker !== running;
  return marker.v !== running || marker.n < REASON_TRIES;
}

/** Whether a text on an invalid invoice gives no reason. */
export function isBareVerdict(text: string): boolean {
  const said = text.replace(/^[\s"']+|(?<![\s"'])[\s"']+$/g, '').toLowerCase();
  return ['', 'invalid', 'rejected', 'invalid_on_portal'].includes(said);
}
