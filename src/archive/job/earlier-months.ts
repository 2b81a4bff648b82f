import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { shiftYmFrom, utcDate } from '../../tax-engine/periods';
import { compareText } from '../../tax-engine/reading';
import { readStamp } from '../archive';
import { archiveOwner } from '../archive-records';
import { readMonths } from '../stored/months';

/** The months that are over, but whose VAT return a company still has to make. */
export type OpenReturns = (taxNumber: string) => Promise<readonly string[]>;

/**
 * The months before the present one that are to be read today, the newest first: documents arrive, change and
 * are cancelled until the return is made, and after it those whose state was still open. Each is read whole
 * once a day.
 */
export async function earlierMonths(taxNumber: string, openReturns: OpenReturns): Promise<string[]> {
  const owner = archiveOwner(taxNumber);
  const { readings = {} } = (await readStamp(owner)) ?? {};
  const today = utcDate();
  const isOpenToday = (month: string) => utcDate(new Date(readings[month] ?? 0)) !== today;
  const latest = [1, 2, 3].map((back) => shiftYmFrom(new Date(), -back)).filter(isOpenToday);
  const { months } = await readMonths(owner, (month) => latest.includes(month));
  const unsettled = latest.filter((month) => months.get(month)?.some(isUnsettled));
  const ofReturns = (await openReturns(owner)).filter(isOpenToday);
  return [...new Set([...ofReturns, ...unsettled])].sort((a, b) => compareText(b, a));
}

/** The portal or one of the two parties may still decide about it. */
function isUnsettled({ status, pendingAction }: LedgerDocument): boolean {
  return status === 'submitted' || Boolean(pendingAction);
}
