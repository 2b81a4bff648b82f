import type { PortalResult } from '../../portal/calls/answers';
import { isFields } from '../../shared/records';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { withAll } from '../merge/merge-document';
import { normalizeDocument } from '../normalize/document';

/** The full document of an answer; null when it holds none. */
export function rawPayload({ status, body, text }: PortalResult, uuid: string): object | null {
  if (status !== 200) return null;
  return isFields(body) ? body : text ? { document: text, uuid } : null;
}

/** The stored document with all that its full answer tells; what that leaves out stays. */
export function enrichFromRaw(current: LedgerDocument, payload: object, taxRin: string): LedgerDocument {
  const direction = current.direction === 'purchase' ? 'Received' : 'Sent';
  const window = { fromIso: current.dateIssued };
  const full = normalizeDocument(payload, taxRin, direction, window, { fromRaw: true });
  const merged = withAll(current, full);
  for (const field of ['statusReason', 'issuerAddr', 'receiverAddr'] as const)
    merged[field] ||= current[field] ?? '';
  if (merged.receiverAddr) merged.missingAddress = false;
  merged.hydrated = full.hydrated || merged.status !== 'valid';
  merged.needsHydrate = !merged.hydrated;
  return merged;
}
