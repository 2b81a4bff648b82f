import { numeric } from '../cents';
import type { LedgerDocument } from '../ledger-document';
import {
  type CarriedVat,
  computeVatPeriodSeries,
  type FiledVatReturn,
  type VatPeriodSeries,
  type VatSeriesOptions,
} from './vat-series';

export interface VatBooks {
  docsOf(year: string): readonly LedgerDocument[];
  /** Those with documents. */
  years: readonly string[];
  vatFrequency: string;
  /** What the owner set; above 0 it holds in place of what the year before carried on. */
  openingVatCredit: number;
  /** By period key. */
  filed: Readonly<Record<string, FiledVatReturn>>;
  isFiled: VatSeriesOptions['isFiled'];
}

/** The VAT returns of a year. The first goes on from the last return before it, so no credit ends with the year. */
export function vatReturnsOf(year: string, books: VatBooks, frequency = books.vatFrequency): VatPeriodSeries {
  return computeVatPeriodSeries(books.docsOf(year), year, {
    vatFrequency: frequency,
    sapFiledVatByPeriod: books.filed,
    isFiled: books.isFiled,
    ...(numeric(books.openingVatCredit) > 0
      ? { openingCredit: books.openingVatCredit }
      : { carried: carriedInto(year, books) }),
  });
}

function carriedInto(year: string, books: VatBooks): CarriedVat | undefined {
  const filedKeys = Object.keys(books.filed);
  const years = [...books.years, ...filedKeys.map((key) => key.slice(0, 4))];
  const [before] = years.filter((known) => known < year).sort((a, b) => (a < b ? 1 : -1));
  if (!before) return undefined;
  // A company that has changed its rhythm since filed that year's returns in the earlier one.
  const [last] = filedKeys
    .filter((key) => key.startsWith(before))
    .sort((a, b) => lastMonthOf(b) - lastMonthOf(a));
  const frequency = last && (last.includes('Q') ? 'quarterly' : 'monthly');
  return vatReturnsOf(before, books, frequency).carried;
}

/** Of a key YYYY-MM or YYYY-Qn. */
function lastMonthOf(key: string): number {
  return key.includes('Q') ? Number(key.at(-1)) * 3 : Number(key.slice(5));
}
