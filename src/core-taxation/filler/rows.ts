import { numberOnReturn } from '../../exports/model10/invoice-number';
import { CUSTOMS_PERMIT } from '../../exports/upload-sheets/codes';
import { sanitizeSapInvoiceNo } from '../../exports/upload-sheets/texts';
import type { Fields } from '../../shared/records';
import { asText, cut } from '../../shared/text';
import { numeric } from '../../tax-engine/cents';
import type { Mode } from './mappings';

/** A row as it is entered and compared. */
export interface Form10CanonicalRow {
  DocTyp: number | string;
  InvoiceNo: string;
  CommTyp: number | string;
  amount: number;
  netAmount: number;
  taxAmount: number;
  total: number;
}

/** The first of the names under which the row holds something; 0 and empty texts are something. */
export function pickDefined(row: Fields, ...names: string[]): unknown {
  const name = names.find((one) => row[one] !== undefined && row[one] !== null);
  return name && row[name];
}

export const NUMBER_NAMES = ['InvoiceNo', 'invoiceNo', 'invoiceNumber', 'internalId', 'INVNUM'];

/** The table takes each combination of document type, invoice number and commodity type once. */
export function rowKey(row: Fields): string {
  return keyParts(row).join('|');
}

export function keyParts(row: Fields): [type: string, number: string, commodity: string] {
  const code = (...names: string[]) => {
    const value = pickDefined(row, ...names);
    if (value === undefined) return ABSENT;
    const text = asText(value).trim();
    return /^\d+$/.test(text) ? String(Number(text)) : text;
  };
  const number = pickDefined(row, 'InvoiceNo', 'invoiceNo', 'invoiceNumber', 'INVNUM', 'internalId');
  return [
    code('DocTyp', 'docTyp', 'DOC_TYP_S', 'DOC_TYP_P', 'DOC_TYP'),
    number === undefined ? ABSENT : asText(number),
    code('CommTyp', 'commTyp', 'COMM_TYPE_S', 'COMM_TYPE_P', 'COMM_TYPE'),
  ];
}

/** No real value: a row that lacks a part of its key is none of those entered. */
export const ABSENT = '\u0000';

export type Admission = { keep: true } | { keep: false; reason: 'DUPLICATE' };

/** Lets a row in unless its key is taken. */
export function admitRow(existing: Record<string, unknown>, row: Fields | Form10CanonicalRow): Admission {
  const key = rowKey(row as Fields);
  if (Object.hasOwn(existing, key)) return { keep: false, reason: 'DUPLICATE' };
  existing[key] = row;
  return { keep: true };
}

const LONGEST_SALES_NUMBER = 25;

/** An invoice number as the screen takes it. */
export function normalizeInvoiceNumber(raw: unknown, mode: Mode, docTyp = ''): string {
  if (mode === 'purchases' && docTyp === CUSTOMS_PERMIT) return sanitizeSapInvoiceNo(raw, true, docTyp);
  const number = numberOnReturn(asText(raw).trim(), mode === 'purchases');
  return mode === 'sales' ? cut(number, LONGEST_SALES_NUMBER) : number;
}

/** A row's amounts: what it doesn't say follows from the rest. */
export function amountsOf(row: Fields) {
  const amount = (fallback: number, ...names: string[]) => numeric(pickDefined(row, ...names) ?? fallback);
  const net = amount(0, 'netAmount', 'NET_AMM', 'amount');
  const tax = amount(0, 'taxAmount', 'TAX_VAL');
  return {
    net,
    tax,
    unitPrice: amount(net, 'unitPrice', 'totalSales', 'UNITP', 'TAMMOUNT'),
    discount: amount(0, 'discount', 'DISC'),
    total: amount(net + tax, 'total', 'TOTAL'),
  };
}
