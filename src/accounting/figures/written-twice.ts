import { type ArchiveFilter, filterArchiveDocs } from '../../tax-engine/archive-filter';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { isSameNumber, type PortalTwin } from '../../tax-engine/portal-twins';
import type { OpenBooks } from '../thread/open-books';

/** More would take longer to paint than anybody answers at once. */
const MOST_ROWS = 50;
/** More than a supplier delivers in a month. A shop may have thousands of equal sales, and one settles them all. */
const MOST_NAMED = 30;

/**
 * The written documents that the portal has, or may have, as well; first what is searched for, then
 * those of which their owner is asked.
 */
export function writtenTwice({ twins }: OpenBooks, { q }: ArchiveFilter) {
  const open = twins.filter(({ isOpen }) => isOpen);
  const settled = twins.filter(({ isOpen }) => !isOpen);
  const all = [...open, ...settled];
  const wanted = new Set(
    filterArchiveDocs(
      all.flatMap(({ own, portal }) => [own, portal]),
      { q },
    ),
  );
  const isWanted = ({ own, portal }: PortalTwin) => wanted.has(own) || wanted.has(portal);
  return {
    found: twins.length,
    open: open.length,
    counted: twins.filter(({ isOne }) => !isOne).length,
    rows: [...all.filter(isWanted), ...all.filter((twin) => !isWanted(twin))]
      .slice(0, MOST_ROWS)
      .map(({ own, portal, alike, isOne, isOpen }) => ({
        ...{ own: briefly(own), portal: briefly(portal), alike: alike.length, isOne, isOpen },
      })),
  };
}

export type WrittenTwice = ReturnType<typeof writtenTwice>;

/**
 * The uuids of what a written document may be on the portal, the likeliest first. Without a document of all that are
 * asked about; if they are others, also of those that would be asked about next.
 */
export function alikeOnPortal(
  { twins }: OpenBooks,
  { uuid, isOne }: { uuid?: string; isOne: boolean },
): [own: string, alike: string[]][] {
  return twins
    .filter((twin) => (uuid === undefined ? twin.isOpen || (!isOne && !twin.isOne) : twin.own.uuid === uuid))
    .map((twin) => {
      const named = uuid === undefined ? twin.alike : withOneAnswer(twin);
      return [twin.own.uuid, named.slice(0, MOST_NAMED).map((portal) => portal.uuid)];
    });
}

/** The form may have proposed the number: what is said of those that have it says nothing of the others. */
function withOneAnswer({ own, portal, alike }: PortalTwin): PortalTwin['alike'] {
  return alike.filter((other) => isSameNumber(own, other) === isSameNumber(own, portal));
}

function briefly({ uuid, internalId, counterpartyName, totalAmount, dateIssued, status }: LedgerDocument) {
  return {
    ...{ uuid, internalId, counterpartyName, totalAmount },
    date: dateIssued.slice(0, 10),
    counts: status === 'valid',
  };
}
