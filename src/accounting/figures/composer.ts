import type { Direction, LedgerDocument } from '../../tax-engine/ledger-document';
import { copyable } from '../composer/examples';
import { isOfAbroad, numbersOf } from '../composer/filled-form';
import type { KnownParty } from '../composer/manual-form';
import { nextNumber } from '../composer/next-number';
import type { OpenBooks } from '../thread/open-books';

interface NumberChoices {
  direction: Direction;
  /** Numbers that the invoice queue has. */
  taken: readonly string[];
}

/** Documents whose numbers are in use; the ledger leaves out own ones that came back from signing. */
export const numbered = ({ docs, manualDocs }: OpenBooks) => [...docs, ...manualDocs];

/** What a new document takes from the books. */
export function composerHelp(books: OpenBooks, { direction, taken }: NumberChoices) {
  return {
    number: nextNumber(numbered(books), direction, taken),
    ...copyable(books.docs, direction),
    parties: partiesOf(books.docs),
  };
}

export type ComposerHelp = ReturnType<typeof composerHelp>;

/** Everybody the company dealt with, as the latest document names them. */
function partiesOf(docs: readonly LedgerDocument[]): KnownParty[] {
  const parties = new Map<string, KnownParty>();
  for (const doc of docs) {
    const { counterpartyName, direction, issuerAddr, receiverAddr } = doc;
    const name = counterpartyName.trim();
    if (!name) continue;
    const numbers = numbersOf(doc);
    const isInvoiced = !doc.isManual || Boolean(doc.signingRequestedAt);
    const isConsumer = isInvoiced && !numbers.counterpartyRin;
    const known = parties.get(name.toLowerCase());
    if (known) {
      known.isConsumer ||= isConsumer;
      // The books' own documents have none.
      known.country ||= doc.receiverCountry ?? '';
      continue;
    }
    parties.set(name.toLowerCase(), {
      name,
      ...numbers,
      isConsumer,
      isAbroad: isOfAbroad(doc),
      country: doc.receiverCountry ?? '',
      address: (direction === 'purchase' ? issuerAddr : receiverAddr)?.trim() ?? '',
    });
  }
  return [...parties.values()];
}
