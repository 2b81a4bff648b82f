import { spelledSubtype } from '../documents/codes/taxes';
import { knownUnit } from '../documents/codes/units';
import { isWithholdingRate } from '../documents/withholding';
import { LONGEST_ADDRESS } from '../exports/upload-sheets/texts';
import { cut } from '../shared/text';
import { digitsOf } from '../shared/typed-figure';
import { r5 } from '../tax-engine/cents';
import { copiedLines, withheldRate } from './copied-lines';
import { type Buyer, defaultAddress, type QuickForm, type QuickFormLine } from './quick-form';
import type { ComposerTemplate, TemplateLine } from './template';

/** A copy under a new number. */
export function copyOf(template: ComposerTemplate, number: string, defaultCode: string): QuickForm {
  const { kind } = template;
  const buyer = buyerOf(template);
  const rate = withheldRate(template);
  return {
    ...buyer,
    kind: kind === 'receipt' || kind === 'credit' ? kind : 'invoice',
    number,
    withholding: isWithholdingRate(rate) ? rate : 0,
    reference: (kind === 'invoice' && !template.isManual ? template.uuid : template.reference) ?? '',
    copyOf: template.copyOf,
    sameSale: template.sameSale,
    seller: template.seller,
    lines: copiedLines(template).lines.map((line) => copiedLine(line, buyer.buyerType, defaultCode)),
  };
}

/** The customer of an earlier invoice. */
export function buyerOf(template: ComposerTemplate): Buyer {
  const { counterpartyName = '', counterpartyRin, counterpartyNationalId, foreignId } = template;
  const buyerType = buyerTypeOf(template);
  return {
    buyerType,
    buyerName: counterpartyName.trim(),
    buyerId: (buyerType === 'F' ? foreignId : digitsOf(counterpartyRin)) || counterpartyNationalId || '',
    address: cut(template.receiverAddr || defaultAddress(buyerType), LONGEST_ADDRESS),
    country: template.receiverCountry ?? '',
  };
}

function buyerTypeOf({ isExport, counterpartyRin = '', receiverType }: ComposerTemplate) {
  if (isExport || receiverType === 'F') return 'F';
  const { length } = digitsOf(counterpartyRin);
  return length === 9 || (receiverType === 'B' && length !== 14) ? 'B' : 'P';
}

function copiedLine(line: TemplateLine, buyerType: string, defaultCode: string): QuickFormLine {
  const { desc, code, unit, taxType = 'T1', subType, rate = 14 } = line;
  return {
    description: desc || 'مبيعات',
    itemCode: code || defaultCode,
    unitType: knownUnit(unit),
    ...amountOf(line),
    tax: [taxType, spelledSubtype(taxType, subType || usualSubtype(rate, buyerType)), rate].join(':'),
    tableRate: line.tableRate ?? 0,
  };
}

/** Quantity, price and discount that come to the copied line's own amount. */
function amountOf({ qty, unitPrice, discount = 0, sales, net, disc }: TemplateLine) {
  const quantity = qty || 1;
  const line = (price: number, discount: number) => ({
    quantity: String(quantity),
    unitPrice: String(r5(price)),
    discount: discount > 0 ? String(r5(discount)) : null,
  });
  if (unitPrice !== undefined) return line(unitPrice, discount);
  if (!sales) return line((net ?? 0) / quantity, 0);
  // The portal's archive also knows discounts that it has no figure for.
  return line(sales / quantity, net === undefined ? (disc ?? 0) : Math.max(sales - net, 0));
}

function usualSubtype(rate: number, buyerType: string): string {
  if (rate === 14) return 'V009';
  if (rate === 5) return 'V010';
  return buyerType === 'F' ? 'V001' : 'V003';
}
