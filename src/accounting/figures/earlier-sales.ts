import { offeredSales } from '../../quick-invoice/composer-context';
import { archiveOf } from '../thread/archived-documents';
import type { OpenBooks } from '../thread/open-books';

/** What a new invoice takes from the ledger, which may be too long to be handed to a page. */
export async function earlierSales({ taxNumber, docs }: OpenBooks, _: null) {
  const { copied, others } = offeredSales(docs);
  return {
    docs: [...(await archiveOf(taxNumber).withLines(copied)), ...others],
    /** Every number in use, the latest first. */
    numbers: docs.filter(({ direction }) => direction === 'sale').map(({ internalId }) => internalId),
  };
}
