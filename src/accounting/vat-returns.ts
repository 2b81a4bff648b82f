import { type FilingsMap, filingId, filingOf } from '../tax-engine/filings/filing-records';
import { monthsOfQuarter, quarterOfDate, shiftYmFrom, shiftYmStr } from '../tax-engine/periods';
import { vatReturnOf } from '../tax-engine/vat/vat-rhythm';
import type { CompanyBooks } from './records';

export type VatRecords = Pick<CompanyBooks, 'prefs'> & Partial<Pick<CompanyBooks, 'filings' | 'sapSnapshot'>>;

/** Tells for each month which VAT return of the company declares it: its own, or that of its quarter. */
export function vatReturnsIn({ prefs, filings, sapSnapshot }: VatRecords): (month: string) => string {
  const onPortal: Readonly<Record<string, unknown>> = sapSnapshot?.calibration?.vatFiledByPeriod ?? {};
  const isFiled = (period: string) =>
    period in onPortal || filingOf(filings, filingId('vat10', period)).filed === true;
  const known = new Map<string, string>();
  return (month) => {
    const found = known.get(month) ?? vatReturnOf(month, prefs, isFiled);
    known.set(month, found);
    return found;
  };
}

/**
 * With which month another rhythm begins, unless the owner says otherwise: with the next quarter, since this one has
 * begun. Who has filed nothing yet only says how it always was.
 */
export function nextRhythmStart(filings: FilingsMap, now = new Date()): string {
  const hasFiled = Object.entries(filings).some(([id, { filed }]) => id.startsWith('vat10:') && filed);
  const month = shiftYmFrom(now, 0);
  const [first] = monthsOfQuarter(quarterOfDate(month));
  return hasFiled ? (first === month ? month : shiftYmStr(first, 3)) : '';
}
