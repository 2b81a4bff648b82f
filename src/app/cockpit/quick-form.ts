/*
 * Turns what the owner types or copies into a form, and the form into a `QuickInvoice`. A form
 * starts in `emptyForm` or `copyOf`; `withBuyerType` and `withParty` return changed copies and
 * leave the given one alone. Quantities and prices stay text until `messageOf` parses them.
 * `missingIn` and `messageOf` both rely on `isBilled`, so they agree on which lines count.
 * `messageOf` itself refuses nothing, so `missingIn` has to come back empty first.
 */
import type { QuickInvoice } from '../../localfirst/messages';
import { type Choice, choiceField } from '../../queue/edit-form';
import { cut } from '../../shared/text';
import { typedFigure, westernDigits } from '../../shared/typed-figure';
import { type ComposerTemplate, LOCAL_ADDRESS, type TemplateLine } from './template';

/** A new invoice as the owner has it in hand; figures are kept as he typed them. */
export interface QuickForm {
  kind: 'invoice' | 'credit' | 'receipt';
  buyerType: QuickInvoice['buyer_type'];
  number: string;
  buyerName: string;
  buyerId: string;
  address: string;
  /** In percent. */
  withholding: number;
  /** The portal's id of the invoice that a credit note takes back. */
  reference: string;
  lines: readonly QuickFormLine[];
}

export interface QuickFormLine {
  description: string;
  itemCode: string;
  unitType: string;
  quantity: string;
  unitPrice: string;
  /** In pounds, of the whole line. */
  discount: number;
  /** Tax type, subtype and rate. */
  tax: string;
}

const FOREIGN_ADDRESS = 'خارج مصر';
const ADDRESS_LENGTH = 55;
const STANDARD_TAX = 'T1:V009:14';
const EXPORT_TAX = 'T1:V001:0';
const SERVICES = 'توريد بضائع / خدمات';
export const CONSUMER = 'مستهلك نهائي';

export const KINDS: readonly Choice[] = [
  { value: 'invoice', text: 'فاتورة ضريبية (I)' },
  { value: 'credit', text: 'إشعار دائن / خصم (C)' },
  { value: 'receipt', text: 'إيصال إلكتروني (B2C)' },
];
export const BUYER_TYPES: readonly Choice[] = [
  { value: 'B', text: 'شركة مسجلة بـ 9 أرقام (B2B)' },
  { value: 'P', text: 'مستهلك نهائي محلي (B2C)' },
  { value: 'F', text: 'عميل أجنبي / تصدير (F)' },
];
export const WITHHOLDING: readonly Choice[] = [
  { value: '0', text: 'بدون خصم منبع (0%)' },
  { value: '1', text: '1% توريدات ومقاولات (W001)' },
  { value: '3', text: '3% خدمات وصيانة (W004)' },
  { value: '5', text: '5% استشارات ومهن حرة (W016)' },
];
const TAXES: readonly Choice[] = [
  { value: STANDARD_TAX, text: 'ق.م.ض قياسية 14%' },
  { value: 'T1:V010:5', text: 'ق.م.ض 5%' },
  { value: EXPORT_TAX, text: 'تصدير للخارج 0%' },
  { value: 'T1:V003:0', text: 'معفاة 0%' },
];

/** The taxes to choose from; a copied one that is not among them joins them. */
export function taxChoices(tax: string): readonly Choice[] {
  // A tax that isn't on the list, such as T1:V009:10, is labelled “T1 V009 10%”.
  const { taxType, subType, rate } = taxOf(tax);
  return choiceField(TAXES, { value: tax, text: `${taxType} ${subType} ${rate}%` }).choices;
}

export function taxOf(tax: string) {
  // T1:V009:14 gives the rate 14. Parts that are absent become empty strings, and `Number` turns
  // an empty rate into 0 rather than NaN.
  const [taxType = '', subType = '', rate = ''] = tax.split(':');
  return { taxType, subType, rate: Number(rate) };
}

/**
 * With a price of 0 the new line doesn't pass `isBilled` until the owner types a price.
 */
export function newLine(itemCode: string): QuickFormLine {
  return {
    description: SERVICES,
    itemCode,
    unitType: 'EA',
    quantity: '1',
    unitPrice: '0',
    discount: 0,
    tax: STANDARD_TAX,
  };
}

export function emptyForm(number: string, defaultCode: string): QuickForm {
  return {
    kind: 'invoice',
    buyerType: 'B',
    number,
    buyerName: '',
    buyerId: '',
    address: LOCAL_ADDRESS,
    withholding: 0,
    reference: '',
    lines: [newLine(defaultCode)],
  };
}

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
  // Lines taxed as T4 are not copied, as the form holds withholding once, from `whtRate`. If no
  // other line remains, `lumpSum` supplies a single one.
  const lines = (template.lines ?? []).filter(({ taxType }) => taxType !== 'T4');
  // The choices hold their values as text, so the rate is compared as text. A rate of 3 matches
  // and stays; a rate of 2 is not offered and becomes 0.
  const rate = String(whtRate ?? 0);
  // The copy of an invoice keeps that invoice's uuid as its reference although its own kind is
  // still invoice. If the owner then switches to a credit note, the reference is already there;
  // `messageOf` sends it for that kind only.
  return {
    kind: kind === 'receipt' || kind === 'credit' ? kind : 'invoice',
    buyerType,
    number,
    buyerName: counterpartyName,
    buyerId: digitsOf(counterpartyRin) || counterpartyNationalId,
    address: cut(template.receiverAddr || defaultAddress(buyerType), ADDRESS_LENGTH),
    withholding: WITHHOLDING.some(({ value }) => value === rate) ? Number(rate) : 0,
    reference: kind === 'invoice' && !template.isManual ? (template.uuid ?? '') : '',
    lines: lines.length
      ? lines.map((line) => copiedLine(line, buyerType, defaultCode))
      : [lumpSum(template, buyerType, defaultCode)],
  };
}

function buyerTypeOf({ isExport, counterpartyRin = '', receiverType }: ComposerTemplate) {
  // Export outranks the tax id. After it, nine digits are enough for a company, so 123-456-789
  // gives B even without a `receiverType`.
  if (isExport) return 'F';
  return digitsOf(counterpartyRin).length === 9 || receiverType === 'B' ? 'B' : 'P';
}

function copiedLine(line: TemplateLine, buyerType: string, defaultCode: string): QuickFormLine {
  // The default of 14 applies only to a rate that is undefined. A rate of 0 stays 0 and gets its
  // subtype from the kind of buyer.
  const { desc, code, unit, taxType, rate = 14 } = line;
  return {
    description: desc || 'مبيعات',
    itemCode: code || defaultCode,
    unitType: unit || 'EA',
    ...amountOf(line),
    tax: [taxType || 'T1', line.subType || usualSubtype(rate, buyerType), rate].join(':'),
  };
}

/** Quantity, price and discount that come to the copied line's own amount. */
function amountOf({ qty, unitPrice, sales, net, disc }: TemplateLine) {
  // A missing or zero quantity counts as one, which also keeps the divisions below from dividing
  // by zero.
  const quantity = qty || 1;
  const line = (price: number, discount: number) => ({
    quantity: String(quantity),
    unitPrice: String(rounded(price)),
    discount: rounded(discount),
  });
  // A recorded unit price is taken as it is; the other figures serve only when there is none.
  if (unitPrice !== undefined) return line(unitPrice, disc ?? 0);
  // Without sales, a net of 90 over 4 pieces gives a price of 22.5 and no discount. With sales of
  // 100 and the same net, the price is 25 and the discount 10. A net above the sales gives a
  // discount of 0, not a negative one.
  if (!sales) return line((net ?? 0) / quantity, 0);
  // The portal's archive also knows discounts that it has no figure for.
  return line(sales / quantity, net === undefined ? (disc ?? 0) : Math.max(sales - net, 0));
}

function lumpSum(template: ComposerTemplate, buyerType: string, defaultCode: string): QuickFormLine {
  // The whole document becomes one line of quantity 1. The total stands in only where the net
  // amount is missing or zero.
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
  // 100 / 3 becomes 33.33333, so three such pieces come to 99.99999.
  return Math.round(figure * 1e5) / 1e5;
}

function usualSubtype(rate: number, buyerType: string): string {
  if (rate === 14) return 'V009';
  if (rate === 5) return 'V010';
  // Any rate other than 14 and 5 ends here, not only 0.
  return buyerType === 'F' ? 'V001' : 'V003';
}

function defaultAddress(buyerType: string): string {
  return buyerType === 'F' ? FOREIGN_ADDRESS : LOCAL_ADDRESS;
}

/** An address that the owner wrote himself stays. */
export function withBuyerType(form: QuickForm, buyerType: QuickForm['buyerType']): QuickForm {
  // An empty address or either default counts as ours, so going from B to F replaces the local
  // default with the foreign one. The taxes of the lines are left as they are.
  const isOurs = ['', LOCAL_ADDRESS, FOREIGN_ADDRESS].includes(form.address.trim());
  return { ...form, buyerType, address: isOurs ? defaultAddress(buyerType) : form.address };
}

/** A known customer's name brings his tax id and address with it. */
export function withParty(
  form: QuickForm,
  parties: readonly { name: string; rin: string; addr: string }[],
): QuickForm {
  // Letter case and outer blanks don't matter, but the whole name has to match, so a half-typed
  // name changes nothing.
  const name = form.buyerName.trim().toLowerCase();
  const party = parties.find((known) => known.name.toLowerCase() === name);
  if (!party) return form;
  // A party without a tax id leaves the buyer's id and type untouched. A known address replaces
  // even one that the owner typed.
  return {
    ...form,
    ...(party.rin && { buyerId: party.rin, buyerType: 'B' }),
    address: party.addr || form.address,
  };
}

/** A line without a quantity or a price says nothing. */
function isBilled({ quantity, unitPrice }: QuickFormLine): boolean {
  return typedFigure(quantity) > 0 && typedFigure(unitPrice) > 0;
}

/** What the owner still has to write; empty when the invoice can go. */
export function missingIn({ buyerType, buyerName, buyerId, kind, reference, lines }: QuickForm): string {
  // A consumer may stay nameless, since `messageOf` then writes `CONSUMER`.
  if (!buyerName.trim() && buyerType !== 'P')
    return 'اكتب اسم الشركة أو العميل (أو اختر فاتورة سابقة من الأعلى).';
  // Only digits are counted, so “123 456 789” passes here, and `messageOf` takes out the blanks.
  if (buyerType === 'B' && digitsOf(buyerId).length !== 9)
    return 'فاتورة الشركات (B2B) تتطلب الرقم الضريبي من 9 أرقام — أو اختر «مستهلك نهائي B2C».';
  // One billed line is enough; `messageOf` leaves out those that aren't billed.
  if (!lines.some(isBilled)) return 'أدخل سعر وحدة أكبر من صفر لبند واحد على الأقل.';
  if (kind === 'credit' && !reference.trim())
    return 'اكتب الرقم الإلكتروني (UUID) للفاتورة اللي الإشعار ده بيخصها، أو انسخها من الأعلى.';
  return '';
}

export function messageOf(form: QuickForm, defaultCode: string): QuickInvoice {
  // A credit note is still an invoice by `doc_kind`, and only `doc_type` C sets it apart. A
  // receipt has its own `doc_kind` and keeps type I.
  const { kind, buyerType, lines } = form;
  return {
    internal_id: form.number.trim(),
    doc_kind: kind === 'receipt' ? 'receipt' : 'invoice',
    doc_type: kind === 'credit' ? 'C' : 'I',
    buyer_type: buyerType,
    buyer_id: westernDigits(form.buyerId).replace(/\s/g, ''),
    buyer_name: form.buyerName.trim() || CONSUMER,
    buyer_address: form.address.trim() || defaultAddress(buyerType),
    wht_rate: form.withholding,
    ...(kind === 'credit' && { references: [form.reference.trim()] }),
    lines: lines.filter(isBilled).map((line) => {
      const { taxType, subType, rate } = taxOf(line.tax);
      return {
        description: line.description.trim() || 'مبيعات',
        itemCode: line.itemCode.trim() || defaultCode,
        unitType: line.unitType,
        quantity: typedFigure(line.quantity),
        unitPrice: typedFigure(line.unitPrice),
        discount: line.discount,
        taxType,
        subType,
        taxRate: rate,
      };
    }),
  };
}

function digitsOf(text: string): string {
  // The digits are converted first, because `\D` also matches Arabic digits and would delete them.
  return westernDigits(text).replace(/\D/g, '');
}
