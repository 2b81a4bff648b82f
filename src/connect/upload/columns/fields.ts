import { UPLOAD_FIELDS } from '../../texts';
import { amountMeaning } from './amount-columns';
import { headerWords } from './header-words';
import { says } from './words';

/** What an invoice can take from a column. */
export type UploadField =
  | 'invoice_no'
  | 'date'
  | 'buyer_name'
  | 'buyer_tax_id'
  | 'item_name'
  | 'item_code'
  | 'qty'
  | 'unit_price'
  | 'discount'
  | 'vat'
  | 'currency'
  | 'buyer_address'
  | 'buyer_country';

/** Without these an invoice would be made up; all others have a sound value to fall back on. */
const REQUIRED: readonly string[] = ['invoice_no', 'date', 'item_name', 'unit_price', 'vat'];

/** Of two columns that may hold one of these only the owner can choose. */
const ASKED: readonly string[] = [...REQUIRED, 'buyer_name', 'qty'];

export const OFFERED_FIELDS: Readonly<Record<string, { required: boolean }>> = Object.fromEntries(
  UPLOAD_FIELDS.map(({ field }) => [field, { required: REQUIRED.includes(field) }]),
);

/** Whole headers that leave no doubt, as `headerWords` writes them. */
const NAMES: Record<UploadField, string> = {
  invoice_no:
    'invoice no|invoice number|invoice|tax invoice no|tax invoice number|رقم فاتوره|رقم فاتوره ضريبيه|فاتوره|رقم مستند',
  date: 'date|invoice date|issue date|date of invoice|تاريخ|تاريخ فاتوره|تاريخ اصدار|تاريخ بيع|document date|تاريخ مستند',
  buyer_name:
    'customer|customer name|client|client name|buyer|buyer name|عميل|مشتري|زبون|شركه|اسم عميل|اسم مشتري|اسم زبون|اسم شركه',
  buyer_tax_id:
    'tax id|buyer tax id|tax registration number|national id|رقم ضريبي|رقم ضريبي للعميل|رقم ضريبي للمشتري|رقم تسجيل ضريبي|رقم تسجيل ضريبي للعميل|رقم تسجيل|تسجيل ضريبي|رقم قومي',
  item_name:
    'item|item name|product|product name|service|description|صنف|منتج|سلعه|خدمه|وصف|بيان|اسم صنف|اسم منتج|اسم سلعه|اسم خدمه',
  item_code: 'sku|item code|product code|كود صنف|كود منتج|كود',
  qty: 'qty|quantity|كميه|عدد',
  unit_price:
    'price|unit price|item price|سعر|سعر وحده|سعر قطعه|سعر صنف|سعر بيع|سعر قبل ضريبه|سعر غير شامل ضريبه',
  discount: 'discount|discount amount|discount rate|خصم|قيمه خصم|مبلغ خصم|نسبه خصم',
  vat: 'vat|vat rate|vat amount|tax rate|tax amount|ضريبه|ضريبه قيمه مضافه|نسبه ضريبه|قيمه ضريبه|مبلغ ضريبه|قيمه مضافه',
  currency: 'currency|currency code|عمله|كود عمله|رمز عمله',
  buyer_address:
    'address|buyer address|customer address|client address|billing address|عنوان|عنوان عميل|عنوان مشتري|عنوان زبون|عنوان شركه',
  buyer_country: 'country|buyer country|دوله|دوله مشتري',
};

/** Which column holds which field, as far as the headers tell; what may mean two things is left to the owner. */
export function autoDetectUploadFields(headers: readonly string[]): Partial<Record<string, string>> {
  const found: Partial<Record<UploadField, string>> = {};
  const hasQuantity = headers.some((header) => (fieldNamed(header) ?? fieldSpokenOf(header)) === 'qty');
  const fits = (header: string, field: UploadField) => {
    const { ofLine, tax } = amountMeaning(header, hasQuantity);
    return field !== 'unit_price' || !(ofLine || tax === 'with');
  };
  const spoken: { header: string; field: UploadField }[] = [];
  for (const header of headers) {
    const named = fieldNamed(header);
    const field = named ?? fieldSpokenOf(header);
    if (!field || !fits(header, field)) continue;
    if (named) found[named] ??= header;
    else spoken.push({ header, field });
  }
  for (const { header, field } of spoken) {
    const isOnly = spoken.filter((other) => other.field === field).length === 1;
    if (isOnly || !ASKED.includes(field)) found[field] ??= header;
  }
  return found;
}

export function fieldNamed(header: string): UploadField | undefined {
  const name = headerWords(header).join(' ');
  return (Object.keys(NAMES) as UploadField[]).find((field) => NAMES[field].split('|').includes(name));
}

const SPOKEN = (Object.keys(NAMES) as UploadField[]).filter((field) => field !== 'buyer_tax_id');

/** The one field that the words of a header speak of. */
export function fieldSpokenOf(header: string): UploadField | undefined {
  if (says(header, 'aside', 'contact', 'order', 'seller', 'withheld', 'exchange', 'calledOff', 'returned'))
    return undefined;
  if (says(header, 'buyer_tax_id')) return says(header, 'invoice_no') ? undefined : 'buyer_tax_id';
  const spoken = SPOKEN.filter((field) => says(header, field));
  // "كمية الصنف" is how many there are of it.
  const [only, ...others] = spoken.length > 1 ? spoken.filter((field) => field !== 'item_name') : spoken;
  return others.length === 0 ? only : undefined;
}
