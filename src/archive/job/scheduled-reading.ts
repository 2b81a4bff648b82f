import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { shiftYmFrom, utcDate } from '../../tax-engine/periods';
import { compareText } from '../../tax-engine/reading';
import { readStamp } from '../archive';
import { archiveOwner } from '../archive-records';
import { isMonthRead } from '../month-readings';
import { readMonths } from '../stored/months';
import type { ArchiveSyncOptions } from '../sync/options';

/** The months that are over, but whose returns a company still has to make. */
export interface OpenReturns {
  vat(taxNumber: string): Promise<readonly string[]>;
  annual(taxNumber: string): Promise<readonly string[]>;
}

const HOUR_MS = 3_600_000;
/** A month that the portal doesn't give whole isn't asked for at every hour. */
const NEXT_ATTEMPT_MS = 6 * HOUR_MS;
/** So long what a month has is believed: a sale may be cancelled, and a purchase come, after its return was filed. */
const BELIEVED_MS = 28 * 24 * HOUR_MS;

/**
 * What a sync that runs by itself asks for. Each month is read whole once a day: the present one, and earlier ones
 * in which documents still arrive, change and are cancelled. Of those that are settled, one is read again each day.
 * For the rest of the day the present month's news are enough, since a busy one has fifty pages.
 */
export async function scheduledReading(
  taxNumber: string,
  openReturns: OpenReturns,
): Promise<Pick<ArchiveSyncOptions, 'earlierMonths' | 'submittedSince'>> {
  const owner = archiveOwner(taxNumber);
  const { readings = {}, attempts = {}, syncedAt = 0 } = (await readStamp(owner)) ?? {};
  const isReadToday = (month: string) => utcDate(new Date(readings[month] ?? 0)) === utcDate();
  const isDue = (month: string) =>
    !isReadToday(month) && Date.now() - (attempts[month] ?? 0) >= NEXT_ATTEMPT_MS;

  const [present = '', ...latest] = [0, 1, 2, 3].map((back) => shiftYmFrom(new Date(), -back));
  const { months, contents } = await readMonths(owner, (month) => latest.includes(month));
  const [first = present] = Object.keys(contents.months).filter(Boolean).sort(compareText);
  const isOpen = (month: string) => {
    const docs = months.get(month) ?? [];
    // While the browser was closed, a month may have ended that was read in part, or not at all.
    return (
      docs.some(isUnsettled) || (month >= first && !isMonthRead({ readings, syncedAt }, month, docs.length))
    );
  };
  const earlier = new Set([...(await openReturns.vat(owner)), ...latest.filter(isOpen)]);
  const settled = new Set(
    [...lastYear(), ...(await openReturns.annual(owner))].filter((month) => !earlier.has(month)),
  );
  // Versions that noted no readings have read a month of which there are documents.
  const readAt = (month: string) => readings[month] ?? (contents.months[month] ? 1 : 0);
  const askedAt = (month: string) => Math.max(attempts[month] ?? 0, readAt(month));
  const isAskedToday = [...settled].some((month) => utcDate(new Date(askedAt(month))) === utcDate());
  const [oldest] = [...settled]
    .filter((month) => readAt(month) > 0 && Date.now() - readAt(month) > BELIEVED_MS)
    .sort((a, b) => askedAt(a) - askedAt(b) || compareText(a, b));
  if (oldest && !isAskedToday) earlier.add(oldest);
  return {
    earlierMonths: [...earlier].filter(isDue).sort((a, b) => compareText(b, a)),
    submittedSince: isReadToday(present) ? utcDate(new Date(Date.now() - 24 * HOUR_MS)) : undefined,
  };
}

function lastYear(): string[] {
  return Array.from({ length: 12 }, (_, back) => shiftYmFrom(new Date(), -1 - back));
}

/** The portal or one of the two parties may still decide about it. */
function isUnsettled({ status, pendingAction }: LedgerDocument): boolean {
  return status === 'submitted' || Boolean(pendingAction);
}
