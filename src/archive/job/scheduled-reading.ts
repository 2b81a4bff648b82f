import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { shiftYmFrom, utcDate } from '../../tax-engine/periods';
import { compareText } from '../../tax-engine/reading';
import { readStamp } from '../archive';
import { archiveOwner } from '../archive-records';
import { isMonthRead } from '../month-readings';
import { readMonths } from '../stored/months';
import type { ArchiveSyncOptions } from '../sync/options';

/** The months that are over, but whose VAT return a company still has to make. */
export type OpenReturns = (taxNumber: string) => Promise<readonly string[]>;

const HOUR_MS = 3_600_000;
/** A month that the portal doesn't give whole isn't asked for at every hour. */
const NEXT_ATTEMPT_MS = 6 * HOUR_MS;

/**
 * What a sync that runs by itself asks for. Each month is read whole once a day: the present one, and earlier ones
 * in which documents still arrive, change and are cancelled. For the rest of the day the present month's news are
 * enough, since a busy one has fifty pages.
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
  const earlier = new Set([...(await openReturns(owner)), ...latest.filter(isOpen)]);
  return {
    earlierMonths: [...earlier].filter(isDue).sort((a, b) => compareText(b, a)),
    submittedSince: isReadToday(present) ? utcDate(new Date(Date.now() - 24 * HOUR_MS)) : undefined,
  };
}

/** The portal or one of the two parties may still decide about it. */
function isUnsettled({ status, pendingAction }: LedgerDocument): boolean {
  return status === 'submitted' || Boolean(pendingAction);
}
