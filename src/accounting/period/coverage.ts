import { isMonthRead, type MonthReadings } from '../../archive/month-readings';
import { monthsOfPeriod } from '../../core-taxation/position/periods';
import type { FilingForm } from '../../tax-engine/filings/filing-records';
import { utcDate } from '../../tax-engine/periods';
import type { Outline } from '../thread/outline';

/**
 * Whether a return has all its documents of the portal, and each once: its period may be under way, or not read whole
 * since, or hold some that may be twice there. Books that never read the portal have only what was written by hand.
 */
export type Coverage = 'under way' | 'partial' | 'doubtful' | 'written' | 'whole';

interface Known {
  outline: Pick<Outline, 'months' | 'doubts'>;
  /** When the portal's documents were last read, and each month of them whole. */
  syncedAt: number;
  readings: MonthReadings;
}

export function coverageOf(
  form: FilingForm,
  period: string,
  { outline, ...archive }: Known,
  now = new Date(),
): Coverage {
  const months = monthsOfPeriod(period);
  if (months.at(-1)! >= utcDate(now).slice(0, 7)) return 'under way';
  if (isOnlyWritten({ outline, ...archive })) return 'written';
  const lacksDetails = outline.months.some(({ key, lacking }) => months.includes(key) && lacking > 0);
  if (lacksDetails || !months.every((month) => isRead(month, { outline, ...archive }))) return 'partial';
  return doubtsIn(months, outline, form) ? 'doubtful' : 'whole';
}

/**
 * How many written documents count beside the portal's although they may be one. A VAT return goes on from the credit
 * of those before it, so their doubts are its own.
 */
export function doubtsIn(months: readonly string[], { doubts }: Pick<Outline, 'doubts'>, tab = ''): number {
  const isIn = (month: string) => months.includes(month) || (tab === 'vat10' && month < months[0]!);
  return doubts.filter((doubt) => doubt.months.some(isIn)).length;
}

/** Whether the portal gave its list of the month once that was over, with or without details, or its owner the rest. */
function isRead(month: string, { outline, ...archive }: Known): boolean {
  const { ofPortal = 0, rest = 0 } = outline.months.find(({ key }) => key === month) ?? {};
  return rest > 0 || isMonthRead(archive, month, ofPortal);
}

/** Whether the portal was asked for a month that was over, and gives no more of its e-receipts than are here. */
export function isOutOfReach(
  month: string,
  { attempts, receiptsSince }: { attempts: MonthReadings; receiptsSince: string },
): boolean {
  return month <= receiptsSince.slice(0, 7) && isMonthRead({ readings: attempts, syncedAt: 0 }, month, 0);
}

function isOnlyWritten({ outline, syncedAt, readings }: Known): boolean {
  const wasRead = syncedAt > 0 || Object.keys(readings).length > 0;
  return !wasRead && outline.months.length > 0 && outline.months.every(({ ofPortal }) => ofPortal === 0);
}

/** The months that are over and may lack documents of the portal. None where all are written by hand. */
export function unreadMonths(months: readonly string[], known: Known, now = new Date()): string[] {
  if (isOnlyWritten(known)) return [];
  return months.filter((month) => month < utcDate(now).slice(0, 7) && !isRead(month, known));
}
