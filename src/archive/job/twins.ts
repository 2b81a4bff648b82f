import { LISTED_TWICE } from '../../queue/status';
import { groupBy } from '../../shared/group-by';
import { notifyOnce } from '../../shared/notify-once';
import { parseTime } from '../../shared/server-time';
import { formatPortalDuplicateText, runText } from '../../submissions/run-text';
import { changeSubmissions, loadSubmitted } from '../../submissions/submitted';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { keysOf, uuidOf } from '../merge/document-keys';

/**
 * A document whose answer was lost goes again once no list of the portal can lag any more. Where that has its first copy
 * after all, its owner is told, until one of them doesn't count any more.
 */
export async function tellTwins(docs: readonly LedgerDocument[]): Promise<void> {
  const byUuid = new Map(docs.map((doc) => [uuidOf(doc), doc]));
  const alike = groupBy(docs.filter(counts), (doc) => keysOf(doc).signature);
  for (const one of await loadSubmitted()) {
    const { uuid = '', problem, duplicate } = one.record;
    const own = byUuid.get(uuid.toLowerCase());
    if (!own) continue;
    const copies = counts(own) ? (alike.get(keysOf(own).signature) ?? []) : [];
    const twin = copies.find((copy) => copy !== own && mayBeTwin(copy, own));
    // Once it was cancelled or given back, it is no news.
    if (twin && !problem && duplicate?.duplicate_uuid !== twin.uuid) {
      const found = { existing_uuid: uuid, duplicate_uuid: twin.uuid };
      await changeSubmissions([one], { problem: LISTED_TWICE, duplicate: found });
      const text =
        twin.kind === 'receipt'
          ? runText('RECEIPT_TWICE', { id: one.internalId })
          : formatPortalDuplicateText(one.internalId, uuid, twin.uuid);
      await notifyOnce(`qv-twice-${twin.uuid}`, 'مستند مكرر على البوابة', text);
    } else if (!twin && problem === LISTED_TWICE && byUuid.has(uuidOf({ uuid: duplicate!.duplicate_uuid })))
      await changeSubmissions([one], { problem: undefined });
    // What another device had entered stands alone again.
    else if (problem === 'PORTAL_DUPLICATE' && !counts(own))
      await changeSubmissions([one], { problem: undefined });
  }
}

/**
 * Tills number their receipts alike and sell the same to nobody by name all day: only one that was sent again has the
 * time of the first.
 */
function mayBeTwin(copy: LedgerDocument, own: LedgerDocument): boolean {
  const isAtOnce = parseTime(copy.dateIssued) === parseTime(own.dateIssued);
  return copy.counterpartyRin === own.counterpartyRin && (own.kind !== 'receipt' || isAtOnce);
}

/** An own document that the portal has taken and that stands. */
function counts({ direction, status }: LedgerDocument): boolean {
  return direction === 'sale' && (status === 'valid' || status === 'submitted');
}
