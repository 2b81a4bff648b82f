import { FOREIGN_ADDRESS, LOCAL_ADDRESS } from '../documents/buyer';
import { isTableTax } from '../documents/line-taxes';
import { EXPORT_TAX, isExport, STANDARD_TAX, taxAfter, taxBeside } from '../documents/usual-tax';
import { withholdingChoices } from '../documents/withholding';
import type { QuickInvoice } from '../localfirst/messages';
import { type Choice, choiceField, choicesOf } from '../shared/choice';
import { typedFigure, westernDigits } from '../shared/typed-figure';

/** What the owner wrote, with the number that was free then. */
export interface Draft {
  form: QuickForm;
  /** Free when the dialog was opened; empty until the books are read. */
  number: string;
  /** What a copy lacks of its original, and what in it needs a look. */
  toCheck: string;
}

/** A new invoice as the owner has it in hand; figures are kept as he typed them. */
export interface QuickForm {
  kind: 'invoice' | 'credit' | 'receipt';
  /** He chose a credit note himself: what he copies into it is the invoice that it takes back. */
  isChosenNote?: boolean;
  /** What he had written before he chose that: it stays when the copied invoice takes its place. */
  before?: Draft | null;
  buyerType: QuickInvoice['buyer_type'];
  number: string;
  buyerName: string;
  buyerId: string;
  address: string;
  /** Its two letters; asked for of a foreign buyer alone. */
  country: string;
  /** In percent. */
  withholding: number;
  /** The portal's id of the invoice that a credit note takes back. */
  reference: string;
  /** The queued invoice that it was copied from, and may stand for. */
  copyOf?: string | undefined;
  /** Where only the owner can tell whether it is that one's sale, what he says; empty before he has. */
  sameSale?: string | undefined;
  /** The tax number under which that goes out, where it isn't left to the account. */
  seller?: string | undefined;
  lines: readonly QuickFormLine[];
}

/** A customer as the form names him. */
export type Buyer = Pick<QuickForm, 'buyerType' | 'buyerName' | 'buyerId' | 'address' | 'country'>;

export interface QuickFormLine {
  description: string;
  itemCode: string;
  unitType: string;
  quantity: string;
  unitPrice: string;
  /** In pounds, of the whole line. Null where there is none: only a copied line brings one. */
  discount: string | null;
  /** Tax type, subtype and rate. */
  tax: string;
  /** Percent of table tax beside it; only a copied line brings one. */
  tableRate: number;
}

export const SERVICES = 'توريد بضائع / خدمات';
export const CONSUMER = 'مستهلك نهائي';

export const KINDS: readonly Choice[] = [
  { value: 'invoice', text: 'فاتورة ضريبية (I)' },
  { value: 'credit', text: 'إشعار دائن (C)' },
  { value: 'receipt', text: 'إيصال إلكتروني (B2C)' },
];
export const SAME_SALE = choicesOf([
  ['', 'اختار…'],
  ['yes', 'أيوه، نفس البيعة'],
  ['no', 'لأ، دي بيعة تانية'],
]);
export const BUYER_TYPES: readonly Choice[] = [
  { value: 'B', text: 'شركة مسجلة بـ 9 أرقام (B2B)' },
  { value: 'P', text: 'مستهلك نهائي محلي (B2C)' },
  { value: 'F', text: 'عميل أجنبي / تصدير (F)' },
];
export const WITHHOLDING = withholdingChoices({
  0: 'بدون خصم (0%)',
  1: '1% توريدات ومقاولات (W001)',
  3: '3% خدمات وصيانة (W004)',
  5: '5% استشارات ومهن حرة (W016)',
});
const TAXES: readonly Choice[] = [
  { value: STANDARD_TAX, text: 'ق.م.ض قياسية 14%' },
  { value: 'T1:V010:5', text: 'ق.م.ض 5%' },
  { value: EXPORT_TAX, text: 'تصدير للخارج 0%' },
  { value: 'T1:V003:0', text: 'معفاة 0%' },
];

/** The taxes to choose from; a copied one that is not among them joins them. */
export function taxChoices(tax: string): readonly Choice[] {
  const { taxType, subType, rate } = taxOf(tax);
  const name = isTableTax({ taxType }) ? 'ضريبة الجدول' : `${taxType} ${subType}`;
  return choiceField(TAXES, { value: tax, text: `${name} ${rate}%` }).choices;
}

export function taxOf(tax: string) {
  const [taxType = '', subType = '', rate = ''] = tax.split(':');
  return { taxType, subType, rate: Number(rate) };
}

export function discountOf({ discount }: QuickFormLine): number {
  return typedFigure(discount ?? '') || 0;
}

export function newLine(itemCode: string): QuickFormLine {
  return {
    description: SERVICES,
    itemCode,
    unitType: 'EA',
    quantity: '1',
    unitPrice: '0',
    discount: null,
    tax: STANDARD_TAX,
    tableRate: 0,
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
    country: '',
    withholding: 0,
    reference: '',
    lines: [newLine(defaultCode)],
  };
}

const isExported = ({ buyerType, kind }: QuickForm) => isExport(buyerType, kind);

/** The form with these changes, and with the tax that is usual for them. */
export function changed(form: QuickForm, changes: Partial<QuickForm>): QuickForm {
  const after = { ...form, ...changes };
  if (isExported(after) === isExported(form)) return after;
  const lines = after.lines.map((line) => ({ ...line, tax: taxAfter(line.tax, isExported(after)) }));
  return { ...after, lines };
}

export function furtherLine(form: QuickForm, itemCode: string): QuickFormLine {
  return { ...newLine(itemCode), ...(isExported(form) && { tax: taxBeside(form.lines) }) };
}

export function defaultAddress(buyerType: string): string {
  return buyerType === 'F' ? FOREIGN_ADDRESS : LOCAL_ADDRESS;
}

/** An address that the owner wrote himself stays; a number from abroad is none here, though it may look like one. */
export function withBuyerType(form: QuickForm, buyerType: QuickForm['buyerType']): QuickForm {
  return {
    ...form,
    buyerType,
    buyerId: form.buyerType === 'F' && buyerType !== 'F' ? '' : form.buyerId,
    address: isOurAddress(form.address) ? defaultAddress(buyerType) : form.address,
  };
}

/** The owner has written nothing else of his customer yet. */
export function hasOnlyName({ buyerName, buyerId, address }: QuickForm): boolean {
  return buyerName.trim() !== '' && buyerId.trim() === '' && isOurAddress(address);
}

function isOurAddress(address: string): boolean {
  return ['', LOCAL_ADDRESS, FOREIGN_ADDRESS].includes(address.trim());
}

/**
 * A known customer's name brings his number and address with it, where the owner wrote none himself. Those of
 * another known customer came the same way, and go with him, whoever takes his place.
 */
export function withParty(form: QuickForm, parties: readonly Buyer[]): QuickForm {
  const name = form.buyerName.trim().toLowerCase();
  const party = parties.find(({ buyerName }) => buyerName.toLowerCase() === name);
  const others = parties.filter((known) => known !== party);
  const held = plainId(form);
  const isOfOther = held !== '' && others.some((known) => plainId(known) === held);
  const isOpen = !held || (isOfOther && held !== (party && plainId(party)));
  const isOpenAddress = ({ address }: QuickForm) =>
    isOurAddress(address) || (held && isOpen) || others.some((known) => known.address === address.trim());
  // Without a number it isn't certain what he is, unless he lives abroad.
  const isKnownType = party && (party.buyerId || party.buyerType === 'F');
  const typed = isOpen && isKnownType ? withBuyerType(form, party.buyerType) : form;
  return {
    ...typed,
    ...(isOpen && { buyerId: party?.buyerId ?? '', country: party?.country || (held ? '' : form.country) }),
    ...(isOpenAddress(typed) && { address: party?.address || defaultAddress(typed.buyerType) }),
  };
}

function plainId({ buyerId }: Buyer): string {
  return westernDigits(buyerId).replace(/[\s-]/g, '').toLowerCase();
}
