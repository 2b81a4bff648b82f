import { type Fields, fieldsOf } from '../shared/records';
import { numeric, r2, r4 } from './cents';
import type { LedgerLine } from './ledger-document';
import { firstGiven, trimmed } from './reading';

export interface LinePricing {
  fxRate: number;
  /** Whether unit prices hold the line's VAT or table tax. */
  inclusive: boolean;
  /** The withholding rate of lines without one. */
  whtRate: unknown;
}

/** A line as it was entered, with its figures in the invoice's currency and in pounds. */
export interface ManualLine {
  item: LedgerLine & { subType: string; whtRate: number; whtTax: number };
  foreignNet: number;
  foreignTotal: number;
}

const SUBTYPE_OF_TYPE: Record<string, string> = { T1: 'V009', T2: 'TBL01' };

export function manualLine(draft: unknown, pricing: LinePricing): ManualLine {
  const line = fieldsOf(draft);
  const taxType = trimmed(line.taxType).toUpperCase() || 'T1';
  const subType = trimmed(line.subType).toUpperCase() || (SUBTYPE_OF_TYPE[taxType] ?? '');
  const rate = atLeastZero(firstGiven(line.rate, subType === 'V009' ? 14 : 0));
  const whtRate = atLeastZero(firstGiven(line.whtRate, pricing.whtRate));
  const qty = Math.max(numeric(line.qty) || 1, 0.0001);
  const unitPrice = atLeastZero(firstGiven(line.unitPrice, line.net));
  const disc = atLeastZero(firstGiven(line.disc, line.discount));

  const { gross, net, tax } = taxed(qty * unitPrice, disc, taxType, rate, pricing.inclusive, line);
  const withheld = r4((net * whtRate) / 100);

  const inPounds = (foreign: number) => r2(foreign * pricing.fxRate);
  const whtTax = inPounds(withheld);
  return {
    item: {
      desc: trimmed(line.desc),
      code: trimmed(line.code),
      unit: trimmed(line.unit),
      qty,
      unitPriceForeign: r2(unitPrice),
      sales: inPounds(gross),
      disc: inPounds(disc),
      net: inPounds(net),
      taxType,
      subType,
      rate,
      tax: inPounds(tax),
      whtRate,
      whtTax,
      total: r2(inPounds(net) + inPounds(tax) - whtTax),
    },
    foreignNet: net,
    foreignTotal: r4(net + tax - withheld),
  };
}

function atLeastZero(value: unknown): number {
  return Math.max(numeric(value), 0);
}

/** What a line is worth in the invoice's currency, before and after its discount, and its tax. */
function taxed(price: number, disc: number, type: string, rate: number, inclusive: boolean, line: Fields) {
  const gross = r4(price);
  const net = Math.max(r4(gross - disc), 0);
  const byRate = type === 'T1' || type === 'T2';
  if (byRate && inclusive && rate > 0) {
    const beforeTax = r4(net / (1 + rate / 100));
    return { gross: r4(beforeTax + disc), net: beforeTax, tax: r4(net - beforeTax) };
  }
  if (byRate) return { gross, net, tax: r4((net * rate) / 100) };
  return { gross, net, tax: type === 'T3' ? r4(line.fixedTax) : 0 };
}

/** The ledger keeps codes of its own for withholding; signed invoices carry the authority's. */
function withholdingSubType(rate: number): string {
  if (rate === 3) return 'W004';
  return rate === 5 ? 'W010' : 'W002';
}

/** The line that shows what the buyer withholds from an item line. */
export function withholdingLine({ net, whtRate, whtTax }: ManualLine['item']): LedgerLine {
  return {
    desc: 'خصم تحت حساب الضريبة (T4)',
    sales: net,
    disc: 0,
    net,
    taxType: 'T4',
    subType: withholdingSubType(whtRate),
    rate: whtRate,
    tax: whtTax,
    total: net,
  };
}
