import { isWithholding } from '../documents/line-taxes';
import { LONGEST_ADDRESS } from '../exports/upload-sheets/texts';
import { cut } from '../shared/text';
import { digitsOf } from '../shared/typed-figure';
import {
  defaultAddress,
  EXPORT_TAX,
  newLine,
  type QuickForm,
  type QuickFormLine,
  SERVICES,
  STANDARD_TAX,
  WITHHOLDING,
} from './quick-form';
import type { ComposerTemplate, TemplateLine } from './template';

/** A copy under a new number. */
export function copyOf(template: ComposerTemplate, number: string, defaultCode: string): QuickForm {
  const {
    kind,
    counterpartyName = '',
    counterpartyRin = '',
    counterpartyNationalId = '',
    whtRate,
  } = template;
  const buyerType = buyerTypeOf(template);
  const lines = (template.lines ?? []).filter((line) => !isWithholding(line));
  const rate = String(whtRate ?? 0);
  return {
    kind: kind === 'receipt' || kind === 'credit' ? kind : 'invoice',
    buyerType,
    number,
    buyerName: counterpartyName,
    // Of a buyer abroad the books keep the digits alone, and his number may hold letters.
    buyerId: (buyerType === 'F' ? '' : digitsOf(counterpartyRin)) || counterpartyNationalId,
    address: cut(template.receiverAddr || defaultAddress(buyerType), LONGEST_ADDRESS),
    country: template.receiverCountry ?? '',
    withholding: WITHHOLDING.some(({ value }) => value === rate) ? Number(rate) : 0,
    reference: kind === 'invoice' && !template.isManual ? (template.uuid ?? '') : '',
    lines: lines.length
      ? lines.map((line) => copiedLine(line, buyerType, defaultCode))
      : [lumpSum(template, buyerType, defaultCode)],
  };
}

function buyerTypeOf({ isExport, counterpartyRin = '', receiverType }: ComposerTemplate) {
  if (isExport) return 'F';
  const { length } = digitsOf(counterpartyRin);
  return length === 9 || (receiverType === 'B' && length !== 14) ? 'B' : 'P';
}

function copiedLine(line: TemplateLine, buyerType: string, defaultCode: string): QuickFormLine {
  const { desc, code, unit, taxType, rate = 14 } = line;
  return {
    description: desc || 'مبيعات',
    itemCode: code || defaultCode,
    unitType: unit || 'EA',
    ...amountOf(line),
    tax: [taxType || 'T1', line.subType || usualSubtype(rate, buyerType), rate].join(':'),
    tableRate: line.tableRate ?? 0,
  };
}

/** Quantity, price and discount that come to the copied line's own amount. */
function amountOf({ qty, unitPrice, sales, net, disc }: TemplateLine) {
  const quantity = qty || 1;
  const line = (price: number, discount: number) => ({
    quantity: String(quantity),
    unitPrice: String(rounded(price)),
    discount: discount > 0 ? String(rounded(discount)) : null,
  });
  if (unitPrice !== undefined) return line(unitPrice, disc ?? 0);
  if (!sales) return line((net ?? 0) / quantity, 0);
  // The portal's archive also knows discounts that it has no figure for.
  return line(sales / quantity, net === undefined ? (disc ?? 0) : Math.max(sales - net, 0));
}

function lumpSum(template: ComposerTemplate, buyerType: string, defaultCode: string): QuickFormLine {
  const { sapProductName, sapProductCode, netAmount, totalAmount } = template;
  return {
    ...newLine(sapProductCode || defaultCode),
    description: sapProductName || SERVICES,
    unitPrice: String(rounded(netAmount || totalAmount || 0)),
    tax: buyerType === 'F' ? EXPORT_TAX : STANDARD_TAX,
  };
}

/** As many decimals as a tax document carries. */
function rounded(figure: number): number {
  return Math.round(figure * 1e5) / 1e5;
}

function usualSubtype(rate: number, buyerType: string): string {
  if (rate === 14) return 'V009';
  if (rate === 5) return 'V010';
  return buyerType === 'F' ? 'V001' : 'V003';
}
