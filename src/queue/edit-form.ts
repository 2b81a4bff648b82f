import { countryAbroad, nationalIdIn } from '../documents/buyer';
import { isWithholding } from '../documents/line-taxes';
import { isNote } from '../documents/note';
import type { DocumentLine } from '../documents/tax-document';
import { portalIdIn } from '../portal/calls/answers';
import { type Choice, type ChoiceField, choiceField } from '../shared/choice';
import { asText } from '../shared/text';
import { typedFigure, westernDigits } from '../shared/typed-figure';
import type { InvoicePatch, PatchLine } from './invoice-patch';
import { NO_COUNTRY, WRONG_NATIONAL_ID } from './problem-texts';
import type { QueueItem } from './records';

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

const WITHHOLDING_RATES: readonly Choice[] = [
  { value: '0', text: 'بدون خصم' },
  { value: '1', text: '1% توريدات ومقاولات (W001)' },
  { value: '3', text: '3% خدمات (W004)' },
  { value: '5', text: '5% استشارات ومهن حرة (W016)' },
];

/** Tax type, subtype and rate. */
const TAXES: readonly Choice[] = [
  { value: 'T1:V009:14', text: 'ق.م.ض 14%' },
  { value: 'T1:V010:5', text: 'ق.م.ض 5%' },
  { value: 'T1:V001:0', text: 'تصدير 0%' },
  { value: 'T1:V004:0', text: 'خدمة معفاة' },
  { value: 'T1:V003:0', text: 'سلعة معفاة' },
];
const NO_TAX: Choice = { value: '::0', text: 'بدون ضريبة' };

export interface EditForm {
  docKind: ChoiceField;
  buyerType: string;
  buyerId: string;
  buyerName: string;
  /** Empty unless he is a foreigner. */
  buyerCountry: string;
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
  tax: ChoiceField;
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
    references: isNote(item.document) ? [...references, ''].slice(0, references.length || 1) : [],
    withholding: choiceField(WITHHOLDING_RATES, { value: String(withheld), text: `${withheld}%` }),
    lines: invoiceLines.map((line) => ({
      description: line.description ?? '',
      itemCode: line.itemCode ?? '',
      quantity: line.quantity ?? 1,
      unitPrice: line.unitValue?.amountEGP ?? 0,
      tax: choiceField(TAXES, taxOf(line)),
    })),
  };
}

/** Reads the form back; its fields repeat for each line, in the order of the invoice's lines. */
export function editPatch(item: QueueItem, form: FormData): InvoicePatch {
  const field = (name: string) => asText(form.get(name)).trim();
  const columns = ['description', 'itemCode', 'quantity', 'unitPrice', 'tax'].map((name) =>
    form.getAll(name),
  );
  return {
    doc_kind: field('docKind'),
    buyer_type: field('buyerType'),
    buyer_id: westernDigits(field('buyerId')),
    buyer_name: field('buyerName'),
    ...(field('buyerType') === 'F' && { buyer_country: field('buyerCountry') }),
    ...(form.has('reference') && {
      references: form
        .getAll('reference')
        .map((typed) => portalIdIn(asText(typed)))
        .filter(Boolean),
    }),
    wht_rate: Number(field('withholding')),
    lines: (item.document?.invoiceLines ?? []).map((line, index) =>
      patchLine(
        line,
        columns.map((column) => asText(column[index]).trim()),
      ),
    ),
  };
}

/** What the owner typed wrongly, and the field where he did. */
export function mistakeIn({ buyer_type, buyer_id, buyer_country }: InvoicePatch) {
  if (buyer_type === 'P' && buyer_id && !nationalIdIn(buyer_id))
    return { text: WRONG_NATIONAL_ID, field: 'inv-edit-bid' };
  if (buyer_type === 'F' && !buyer_country) return { text: NO_COUNTRY, field: 'inv-edit-bcountry' };
  return null;
}

function patchLine(line: DocumentLine, fields: readonly string[]): PatchLine {
  const [description = '', itemCode = '', quantity = '', unitPrice = '', tax = ''] = fields;
  const [taxType = '', subType = '', taxRate] = tax.split(':');
  return {
    description,
    itemCode,
    quantity: typedFigure(quantity),
    unitPrice: typedFigure(unitPrice),
    taxType,
    subType,
    taxRate: Number(taxRate) || 0,
    unitType: line.unitType,
    discount: line.discount,
  };
}

function taxOf({ taxableItems = [] }: DocumentLine): Choice {
  const tax = taxableItems.find((item) => !isWithholding(item));
  if (!tax) return NO_TAX;
  const { taxType, subType = '', rate } = tax;
  const name = taxType === 'T1' ? 'ق.م.ض' : taxType;
  return { value: `${taxType}:${subType}:${rate}`, text: `${name} ${rate}%` };
}
