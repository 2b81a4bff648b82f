import { lastMonthOf, monthsOfPeriod } from '../core-taxation/position/periods';
import { companyRecord } from '../shared/storage';
import { filingId, filingOf, filingStateOf } from '../tax-engine/filings/filing-records';
import { enumerateMonths, shiftYmFrom } from '../tax-engine/periods';
import { prefsOf } from './preferences';
import { BOOKS } from './records';
import { vatReturnsIn } from './vat-returns';

/**
 * The months of the VAT periods that are over, until their return is filed or a month overdue: it is due in the
 * month after its period, so that only the two months before this one can end such a period.
 */
export async function openVatMonths(taxNumber: string, now = new Date()): Promise<string[]> {
  const filings = await companyRecord(BOOKS.filings, taxNumber).read();
  const prefs = prefsOf(await companyRecord(BOOKS.prefs, taxNumber).read());
  const returnOf = vatReturnsIn({ prefs, filings });
  return [-1, -2].flatMap((months) => {
    const last = shiftYmFrom(now, months);
    const period = returnOf(last);
    if (lastMonthOf(period) !== last) return [];
    return filingStateOf(filings, filingId('vat10', period)).filed ? [] : monthsOfPeriod(period);
  });
}

/** The months of the last year, until its annual return is filed. */
export async function openYearMonths(taxNumber: string, now = new Date()): Promise<string[]> {
  const year = shiftYmFrom(now, -12).slice(0, 4);
  const filings = await companyRecord(BOOKS.filings, taxNumber).read();
  if (filingOf(filings, filingId('annual', year)).filed) return [];
  return enumerateMonths(`${year}-01`, `${year}-12`).map(({ key }) => key);
}
