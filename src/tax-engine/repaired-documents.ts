import { groupBy } from '../shared/group-by';
import { asText } from '../shared/text';
import type { LedgerDocument } from './ledger-document';

/** Later than this the number may belong to the next series. */
export const LONGEST_REPAIR_MS = 60 * 24 * 60 * 60 * 1000;

/** Marks what the authority refused and then took under the same number: it needs nobody's eye any more. */
export function markRepaired(docs: readonly LedgerDocument[]): LedgerDocument[] {
  const refused = new Set(
    docs.filter(({ status }) => status === 'invalid').map(({ internalId }) => internalId),
  );
  refused.delete('');
  const taken = groupBy(
    refused.size ? docs.filter((doc) => doc.status === 'valid' && refused.has(doc.internalId)) : [],
    ({ internalId }) => internalId,
  );
  return docs.map((doc) =>
    doc.status === 'invalid' && taken.get(doc.internalId)?.some((later) => isRepairOf(later, doc))
      ? { ...doc, isRepaired: true }
      : doc,
  );
}

/** The repair may have changed the buyer or the amounts, but hardly both; a supplier's number is his alone. */
function isRepairOf(later: LedgerDocument, refused: LedgerDocument): boolean {
  const same = (field: 'direction' | 'kind' | 'counterpartyRin' | 'counterpartyName' | 'totalAmount') =>
    later[field] === refused[field];
  const isSameParty = same(refused.counterpartyRin ? 'counterpartyRin' : 'counterpartyName');
  const passed = dayOf(later) - dayOf(refused);
  return (
    same('direction') &&
    same('kind') &&
    (isSameParty || (refused.direction === 'sale' && same('totalAmount'))) &&
    passed >= 0 &&
    passed <= LONGEST_REPAIR_MS
  );
}

function dayOf({ dateIssued }: LedgerDocument): number {
  return Date.parse(asText(dateIssued).slice(0, 10));
}
