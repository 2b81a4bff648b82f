import { offeredSales } from '../../quick-invoice/composer-context';
import { type Numbered, nextInvoiceNumber } from '../../quick-invoice/next-number';
import { isOfTill } from '../../tax-engine/ledger-document';
import { numberAfter } from '../composer/next-number';
import { archiveOf } from '../thread/archived-documents';
import type { OpenBooks } from '../thread/open-books';
import { numbered } from './composer';

/** What a new invoice takes from the ledger, which may be too long to be handed to a page: sales and a free number. */
export async function earlierSales(books: OpenBooks, { queued }: { queued: readonly Numbered[] }) {
  const { taxNumber, docs } = books;
  const { copied, others } = offeredSales(docs);
  const taken = queued.map(({ internal_id = '' }) => internal_id);
  return {
    docs: [...(await archiveOf(taxNumber).withLines(copied)), ...others],
    number: nextInvoiceNumber({
      items: queued,
      archived: docs
        .filter((doc) => doc.direction === 'sale' && !isOfTill(doc))
        .map(({ internalId }) => internalId),
      proposed: numberAfter(numbered(books), 'sale', taken),
    }),
  };
}
