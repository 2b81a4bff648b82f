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
  /** The return that declares a month. */
  returnOf(month: string): string;
  /** What the owner set; above 0 it holds in place of what the year before carried on. */
  openingVatCredit: number;
  /** By period key. */
  filed: Readonly<Record<string, FiledVatReturn>>;
  isFiled: VatSeriesOptions['isFiled'];
}

/**
 * The VAT returns of a year, or what they would be in a given rhythm. The first goes on from the last return before it,
 * so no credit ends with the year.
 */
export function vatReturnsOf(year: string, books: VatBooks, frequency?: string): VatPeriodSeries {
  return computeVatPeriodSeries(books.docsOf(year), year, {
    ...(frequency ? { vatFrequency: frequency } : { returnOf: books.returnOf }),
    sapFiledVatByPeriod: books.filed,
    isFiled: books.isFiled,
    ...(numeric(books.openingVatCredit) > 0
      ? { openingCredit: books.openingVatCredit }
      : { carried: carriedInto(year, books) }),
  });
}

function carriedInto(year: string, books: VatBooks): CarriedVat | undefined {
  const years = [...books.years, ...Object.keys(books.filed).map((key) => key.slice(0, 4))];
  const [before] = years.filter((known) => known < year).sort((a, b) => (a < b ? 1 : -1));
  return before ? vatReturnsOf(before, books).carried : undefined;
}
