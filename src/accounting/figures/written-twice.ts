import type { LedgerDocument } from '../../tax-engine/ledger-document';
import type { OpenBooks } from '../thread/open-books';

/** More would take longer to paint than anybody answers at once. */
const MOST_ROWS = 50;

/** The written documents that the portal has, or may have, as well; first those of which their owner is asked. */
export function writtenTwice({ twins }: OpenBooks) {
  const open = twins.filter(({ isOpen }) => isOpen);
  const settled = twins.filter(({ isOpen }) => !isOpen);
  return {
    found: twins.length,
    open: open.map(({ own, portal }) => ({ own: own.uuid, portal: portal.uuid })),
    rows: [...open, ...settled].slice(0, MOST_ROWS).map(({ own, portal, isOne, isOpen }) => ({
      ...{ own: briefly(own), portal: briefly(portal), isOne, isOpen },
    })),
  };
}

export type WrittenTwice = ReturnType<typeof writtenTwice>;

function briefly({ uuid, internalId, counterpartyName, totalAmount, dateIssued, status }: LedgerDocument) {
  return {
    ...{ uuid, internalId, counterpartyName, totalAmount },
    date: dateIssued.slice(0, 10),
    counts: status === 'valid',
  };
}
