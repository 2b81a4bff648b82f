import { countryAbroad, lineOfAddress, nationalIdIn } from '../documents/buyer';
import { isTableTax, isWithholding } from '../documents/line-taxes';
import { isNote } from '../documents/note';
import type { DocumentLine } from '../documents/tax-document';
import { EXPORT_TAX, STANDARD_TAX } from '../documents/usual-tax';
import { withholdingChoices } from '../documents/withholding';
import { portalIdIn } from '../portal/calls/answers';
import { type Choice, type ChoiceField, choiceField } from '../shared/choice';
import { asText, oneLine } from '../shared/text';
import { typedFigure, westernDigits } from '../shared/typed-figure';
import type { InvoicePatch, PatchLine } from './invoice-patch';
import { FOREIGN_TAX_ID, NO_COUNTRY, WRONG_NATIONAL_ID } from './problem-texts';
import type { QueueItem } from './records';
import { unclearTaxes } from './source-total';

/** The corrections that the owner makes to an invoice before approving it. */

const DOCUMENT_KINDS: readonly Choice[] = [
  { value: 'invoice', text: 'فاتورة إلكترونية (B2B)' },
  { value: 'receipt', text: 'إيصال إلكتروني (B2C)' },
];

/** What is taken back can't leave as a receipt: those declare sales. */
const NOTE_KINDS: readonly Choice[] = [{ value: 'invoice', text: 'إشعار على فاتورة' }];

export const BUYER_TYPES: readonly Choice[] = [
  { value: 'B', text: 'شركة (B)' },
  { value: 'P', text: 'فرد (P)' },
  { value: 'F', text: 'أجنبي / تصدير (F)' },
];

const WITHHOLDING_RATES = withholdingChoices({
  0: 'بدون خصم',
  1: '1% توريدات ومقاولات (W001)',
  3: '3% خدمات (W004)',
  5: '5% استشارات ومهن حرة (W016)',
});

/** Tax type, subtype and rate. */
const TAXES: readonly Choice[] = [
  { value: STANDARD_TAX, text: 'ق.م.ض 14%' },
  { value: 'T1:V010:5', text: 'ق.م.ض 5%' },
  { value: EXPORT_TAX, text: 'تصدير 0%' },
  { value: 'T1:V004:0', text: 'خدمة معفاة' },
  { value: 'T1:V003:0', text: 'سلعة معفاة' },
];
const NO_TAX: Choice = { value: '::0', text: 'بدون ضريبة' };

const TABLE_RATES: readonly Choice[] = [
  { value: '0', text: 'مفيش' },
  ...[0.5, 1, 5, 8, 10, 15, 30].map(tableRate),
];

function tableRate(rate: number): Choice {
  return { value: String(rate), text: `${rate}%` };
}

/** The rates of table tax in percent, with the one that a line has. */
export function tableRates(rate = 0): ChoiceField {
  return choiceField(TABLE_RATES, tableRate(rate));
}

export interface EditForm {
  docKind: ChoiceField;
  buyerType: string;
  buyerId: string;
  buyerName: string;
  /** Empty unless he is a foreigner. */
  buyerCountry: string;
  buyerAddress: string;
  /** The invoices of a credit or debit note; none of any other document. */
  references: readonly string[];
  withholding: ChoiceField;
  lines: EditLine[];
}

export interface EditLine {
  description: string;
  itemCode: string;
  quantity: number;
  unitPrice: number;
  /** An amount in pounds, or a rate such as "10%"; empty for none. */
  discount: string;
  tax: ChoiceField;
  tableTax: ChoiceField;
  /** The taxes that its system has on it and nobody could read, by their names there. */
  unclear: readonly string[];
}

export function editForm(item: QueueItem): EditForm {
  const { receiver, invoiceLines = [], references = [] } = item.document ?? {};
  const docKind = item.doc_kind === 'receipt' ? 'receipt' : 'invoice';
  const withheld = invoiceLines[0]?.taxableItems?.find(isWithholding)?.rate ?? 0;
  return {
    docKind: isNote(item.document)
      ? { choices: NOTE_KINDS, chosen: 'invoice' }
      : { choices: DOCUMENT_KINDS, chosen: docKind },
    buyerType: receiver?.type || (docKind === 'receipt' ? 'P' : 'B'),
    buyerId: receiver?.id ?? '',
    buyerName: receiver?.name || item.buyer_name || '',
    buyerCountry: countryAbroad(receiver),
    buyerAddress: addressOf(item),
    references: isNote(item.document) ? [...references, ''].slice(0, references.length || 1) : [],
    withholding: choiceField(WITHHOLDING_RATES, { value: String(withheld), text: `${withheld}%` }),
    lines: invoiceLines.map((line) => ({
      description: line.description ?? '',
      itemCode: line.itemCode ?? '',
      quantity: line.quantity ?? 1,
      unitPrice: line.unitValue?.amountEGP ?? 0,
      discount: discountText(line),
      tax: choiceField(TAXES, taxOf(line)),
      tableTax: tableRates(line.taxableItems?.find(isTableTax)?.rate),
      unclear: unclearTaxes([line]),
    })),
  };
}

/** Reads the form back; its fields repeat for each line that the owner left in it, which "line" tells. */
export function editPatch(item: QueueItem, form: FormData): InvoicePatch {
  const { document, source_total } = item;
  const field = (name: string) => asText(form.get(name)).trim();
  const kept = form.get('keptTotal');
  return {
    doc_kind: field('docKind'),
    buyer_type: field('buyerType'),
    buyer_id: westernDigits(field('buyerId')),
    buyer_name: field('buyerName'),
    ...(field('buyerType') === 'F' && { buyer_country: field('buyerCountry') }),
    ...(form.has('buyerAddress') &&
      field('buyerAddress') !== addressOf(item) && {
        buyer_address: field('buyerAddress'),
      }),
    ...(form.has('reference') && {
      references: form
        .getAll('reference')
        .map((typed) => portalIdIn(asText(typed)))
        .filter(Boolean),
    }),
    wht_rate: Number(field('withholding')),
    lines: form.getAll('line').map((line, row) => {
      const typed = (name: string) => asText(form.getAll(name)[row]).trim();
      return patchLine(Number(line), document?.invoiceLines?.[Number(line)], typed);
    }),
    kept_total: kept !== null && source_total ? { total: Number(kept), source: source_total.total } : null,
  };
}

/** As a field shows it: what is left alone has to read the same. */
function addressOf({ document }: QueueItem): string {
  return oneLine(lineOfAddress(document?.receiver?.address));
}

/** What the owner typed wrongly, and the field where he did. */
export function mistakeIn({ buyer_type, buyer_id, buyer_country }: InvoicePatch) {
  // Its digits alone may look like one.
  if (buyer_type === 'B' && /\p{L}/u.test(buyer_id)) return { text: FOREIGN_TAX_ID, field: 'inv-edit-bid' };
  if (buyer_type === 'P' && buyer_id && !nationalIdIn(buyer_id))
    return { text: WRONG_NATIONAL_ID, field: 'inv-edit-bid' };
  if (buyer_type === 'F' && !buyer_country) return { text: NO_COUNTRY, field: 'inv-edit-bcountry' };
  return null;
}

function patchLine(
  place: number,
  held: DocumentLine | undefined,
  typed: (name: string) => string,
): PatchLine {
  const [taxType = '', subType = '', taxRate] = typed('tax').split(':');
  const [quantity, unitPrice] = [typedFigure(typed('quantity')), typedFigure(typed('unitPrice'))];
  const isSameDiscount = held && typed('discount') === discountText(held);
  return {
    line: place,
    description: typed('description'),
    itemCode: typed('itemCode'),
    quantity,
    unitPrice,
    taxType,
    subType,
    taxRate: Number(taxRate) || 0,
    tableRate: Number(typed('tableTax')),
    unitType: held?.unitType,
    discount: isSameDiscount ? held.discount : discountOf(typed('discount'), quantity * unitPrice),
  };
}

const PERCENT = /\s*[%٪]$/;

function discountText({ discount }: DocumentLine): string {
  if (discount?.rate) return `${discount.rate}%`;
  return discount?.amount ? String(discount.amount) : '';
}

function discountOf(typed: string, sales: number): NonNullable<DocumentLine['discount']> {
  const figure = typed ? typedFigure(typed.replace(PERCENT, '')) : 0;
  return PERCENT.test(typed)
    ? { rate: figure, amount: Number(((sales * figure) / 100).toFixed(5)) }
    : { rate: 0, amount: figure };
}

function taxOf({ taxableItems = [] }: DocumentLine): Choice {
  const tax = taxableItems.find((item) => !isWithholding(item) && !isTableTax(item));
  if (!tax) return NO_TAX;
  const { taxType, subType = '', rate } = tax;
  const name = taxType === 'T1' ? 'ق.م.ض' : taxType;
  return { value: `${taxType}:${subType}:${rate}`, text: `${name} ${rate}%` };
}
