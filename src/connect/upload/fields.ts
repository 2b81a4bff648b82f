import type { NumberedRow } from '../reader/csv';
import { UPLOAD_FIELDS } from '../texts';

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
  | 'buyer_country';

/** Without these an invoice would be made up; all others have a sound value to fall back on. */
const REQUIRED: readonly string[] = ['invoice_no', 'date', 'item_name', 'unit_price', 'vat'];

export const OFFERED_FIELDS: Readonly<Record<string, { required: boolean }>> = Object.fromEntries(
  UPLOAD_FIELDS.map(({ field }) => [field, { required: REQUIRED.includes(field) }]),
);

/** Whole headers that leave no doubt, as `plain` writes them. */
const NAMES: Record<UploadField, string> = {
  invoice_no: 'invoice no|invoice number|invoice|رقم فاتوره|فاتوره',
  date: 'date|invoice date|تاريخ|تاريخ فاتوره|تاريخ اصدار|تاريخ بيع',
  buyer_name:
    'customer|customer name|client|client name|buyer|buyer name|عميل|مشتري|زبون|شركه|اسم عميل|اسم مشتري|اسم زبون|اسم شركه',
  buyer_tax_id:
    'tax id|buyer tax id|tax registration number|national id|رقم ضريبي|رقم ضريبي للعميل|رقم ضريبي للمشتري|رقم تسجيل ضريبي|رقم تسجيل ضريبي للعميل|رقم تسجيل|تسجيل ضريبي|رقم قومي',
  item_name:
    'item|item name|product|product name|service|description|صنف|منتج|سلعه|خدمه|وصف|بيان|اسم صنف|اسم منتج|اسم سلعه|اسم خدمه',
  item_code: 'sku|item code|كود صنف|كود',
  qty: 'qty|quantity|كميه|عدد',
  unit_price: 'price|unit price|سعر|سعر وحده|سعر قطعه|سعر بيع|سعر قبل ضريبه|سعر غير شامل ضريبه',
  discount: 'discount|خصم',
  vat: 'vat|vat rate|vat amount|tax rate|ضريبه|ضريبه قيمه مضافه|نسبه ضريبه|قيمه ضريبه|مبلغ ضريبه|قيمه مضافه',
  currency: 'currency|عمله',
  buyer_country: 'country|buyer country|دوله|دوله مشتري',
};

/** What a header begins with, tried in this order. */
const PATTERNS: readonly [UploadField, RegExp][] = [
  ['invoice_no', /^(?:invoice|inv|bill|number|no|doc|receipt|(?:ال)?(?:رقم|فاتورة|إيصال|مسلسل))/i],
  ['date', /^(?:date|time|issued|(?:ال)?تاريخ)/i],
  ['buyer_name', /^(?:buyer|customer|client|name|receiver|(?:ال)?(?:عميل|مشتري|اسم))/i],
  [
    'buyer_tax_id',
    /^(?:buyer_tax_id|tax[_\s]*id|rin|tin|vat[_\s]*(?:id|no|num)|(?:ال)?ضريبي|(?:ال)?رقم[_\s]*(?:ال)?ضريبي|(?:ال)?بطاقة\s*(?:ال)?ضريبية)/i,
  ],
  ['item_name', /^(?:desc|item|product|service|name|(?:ال)?(?:وصف|صنف|بيان))/i],
  ['item_code', /^(?:sku|code|item_code|egs|(?:ال)?(?:كود|رمز))/i],
  ['qty', /^(?:qty|quantity|count|(?:ال)?(?:كمية|عدد))/i],
  ['unit_price', /^(?:price|unit_price|rate|amount|(?:ال)?سعر)/i],
  ['discount', /^(?:disc|(?:ال)?خصم)/i],
  ['vat', /^(?:vat|tax|(?:ال)?ضريبة)/i],
  ['currency', /^(?:currency|(?:ال)?عملة)/i],
  ['buyer_country', /^(?:country|(?:ال)?دولة)/i],
];

/** A price with its tax in it would be taxed once more. */
const WITH_TAX = /شامل|incl/i;

const TAX_ID = PATTERNS.find(([field]) => field === 'buyer_tax_id')![1];

const TITLE_ROWS = 20;

/** Where the headers stand: sheets that people made often begin with a title and the company's name. */
export function headerPlace(rows: readonly NumberedRow[]): number {
  const named = ({ cells }: NumberedRow) => new Set(cells.map(fieldNamed).filter(Boolean)).size;
  return Math.max(
    0,
    rows.slice(0, TITLE_ROWS).findIndex((row) => named(row) >= 3),
  );
}

/** Which column holds which field, as far as the headers tell. */
export function autoDetectUploadFields(headers: readonly string[]): Partial<Record<string, string>> {
  const found: Partial<Record<UploadField, string>> = {};
  const rest = headers.filter((header) => {
    const field = header && fieldNamed(header);
    if (!field || found[field]) return Boolean(header);
    found[field] = header;
    return false;
  });
  for (const header of rest) {
    for (const [field, pattern] of PATTERNS) {
      // "Tax ID of the buyer" also begins like a tax, and "رقم ضريبي" like the number of an invoice.
      if (found[field] || (field !== 'buyer_tax_id' && TAX_ID.test(header))) continue;
      if (field === 'unit_price' && WITH_TAX.test(header)) continue;
      if (pattern.test(header)) found[field] = header;
    }
  }
  return found;
}

function fieldNamed(header: string): UploadField | undefined {
  const name = plain(header);
  return (Object.keys(NAMES) as UploadField[]).find((field) => NAMES[field].split('|').includes(name));
}

/** Headers that people take for the same: "* Invoice_No:" and "invoice no", "الكميّة" and "كميه". */
function plain(header: string): string {
  return header
    .toLowerCase()
    .replace(/[ً-ْـ]/g, '')
    .replace(/ة/g, 'ه')
    .replace(/[أإآ]/g, 'ا')
    .split(/[\s_*:.%()-]+/)
    .map((word) => word.replace(/^ال(?=..)/, ''))
    .filter(Boolean)
    .join(' ');
}
