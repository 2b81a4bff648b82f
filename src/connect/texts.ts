import { problemText } from '../queue/problem-texts';
import { moneyText } from '../shared/money-text';
import { fieldsOf, numberOf } from '../shared/records';
import { asText } from '../shared/text';
import type { Tone } from '../shared/tone';

export const BETA_LABEL = 'تجريبي';
export const BETA_NOTE =
  'ربط الأنظمة في مرحلة تجريبية: كل فاتورة بتستنى موافقتك قبل أي توقيع، إلا لو سمحت لنظامها بالاعتماد التلقائي.';

/** The fields that a column of an uploaded file can hold, in the order of the mapping table. */
export const UPLOAD_FIELDS: readonly { field: string; label: string; note?: string }[] = [
  { field: 'invoice_no', label: 'رقم الفاتورة' },
  { field: 'date', label: 'تاريخ الفاتورة' },
  { field: 'buyer_name', label: 'اسم العميل' },
  { field: 'buyer_tax_id', label: 'الرقم الضريبي / القومي للعميل', note: 'اختياري' },
  { field: 'item_name', label: 'اسم الصنف' },
  { field: 'item_code', label: 'كود الصنف' },
  { field: 'qty', label: 'الكمية' },
  { field: 'unit_price', label: 'سعر الوحدة' },
  { field: 'discount', label: 'الخصم' },
  { field: 'vat', label: 'ضريبة القيمة المضافة' },
  { field: 'currency', label: 'العملة', note: 'هنعتبرها جنيه مصري' },
  { field: 'buyer_address', label: 'عنوان العميل', note: 'اختياري' },
  { field: 'buyer_country', label: 'دولة العميل', note: 'هنعتبرها مصر' },
];

const INVOICE_STATES: ReadonlyMap<string, { text: string; tone: Tone }> = new Map([
  ['ready', { text: 'جاهزة', tone: 'ok' }],
  ['needs_item_map', { text: 'محتاج ربط كود صنف', tone: 'wait' }],
  ['blocked', { text: 'مش هتتضاف', tone: 'bad' }],
  ['called_off', { text: 'ملغاة في ملفك، مش هتدخل', tone: 'muted' }],
  ['already_exists', { text: 'موجودة قبل كده', tone: 'muted' }],
  ['before_start', { text: 'قبل تاريخ البداية', tone: 'muted' }],
  ['duplicate', { text: 'رقمها مكرر في الطابور', tone: 'muted' }],
  ['changed', { text: 'نفس الرقم بمحتوى مختلف، مفيش حاجة اتغيرت', tone: 'bad' }],
]);

/** What became of an invoice of an uploaded file. */
export function invoiceStatus(status: unknown): { text: string; tone: Tone } {
  const code = asText(status);
  return INVOICE_STATES.get(code) ?? { text: code || '—', tone: 'muted' };
}

/** A fault in an uploaded file with its place. */
export function rowProblemText(problem: unknown): string {
  const { row, sheet, column } = fieldsOf(problem);
  const place = asText(column) ? ` · عمود ${asText(column)}` : '';
  return `${asText(sheet) && `ورقة «${asText(sheet)}» · `}صف ${asText(row) || '?'}${place}: ${faultText(problem)}`;
}

/** What is wrong, with the words of the cell or both amounts where the file gives another than its rows. */
export function faultText(problem: unknown): string {
  const { code, text, in_file, read } = fieldsOf(problem);
  const words = asText(text) ? `مكتوب «${asText(text)}». ` : '';
  const [given, found] = [numberOf(in_file), numberOf(read)];
  const amounts =
    given === null || found === null ? '' : ` (في الملف ${moneyText(given)}، وسطورها ${moneyText(found)})`;
  return `${words}${problemText(code)}${amounts}`;
}

/** Enough of a secret to know it by. */
export function maskToken(full: unknown): string {
  const token = asText(full);
  return token.length > 8 ? `${token.slice(0, 4)}${'•'.repeat(16)}${token.slice(-4)}` : token;
}

/** What a system that sends an invoice gets back. */
export const INGEST_RESPONSE = `201 Created
{ "number": "INV-1001", "ok": true, "id": "…",
  "status": "queued_review", "replayed": false, "problems": [] }`;
