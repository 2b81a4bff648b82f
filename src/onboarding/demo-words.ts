import type { Tone } from '../shared/tone';
import type { SampleItem, SampleStatus } from './sample-engine';

export const STATUS: Record<SampleStatus, { text: string; tone: Tone }> = {
  ready: { text: 'جاهزة للمراجعة', tone: 'ready' },
  waiting: { text: 'في الانتظار', tone: 'wait' },
  approved: { text: 'معتمدة للتوقيع', tone: 'ready' },
  submitted: { text: 'تم التوقيع (محاكاة)', tone: 'ok' },
  invalid: { text: 'مرفوضة (مثال)', tone: 'bad' },
};

export const DOCUMENT: Record<SampleItem['doc'], string> = {
  invoice: 'فاتورة ضريبية',
  credit_note: 'إشعار دائن',
  receipt: 'إيصال إلكتروني',
};

/** The sample keeps its names and reasons in English, as what the portal sends would stand there. */
const IN_ARABIC = new Map([
  ['Sample Trading Co.', 'شركة العينة للتجارة'],
  ['Sample Buyer', 'عميل العينة'],
  ['Sample rejection: the fictional total does not match', 'رفض تجريبي: الإجمالي الافتراضي مش مطابق'],
  ['item code missing', 'كود الصنف ناقص'],
]);

export function inArabic(text: string): string {
  return IN_ARABIC.get(text) ?? text;
}

export const PIN_HINT = 'اكتب أي رقم إنجليزي (0–9) لتجربة المحاكاة — لا يتصل بأي فلاشة حقيقية.';
/** The sample's signature is made from the PIN and shown: a real one has no place here. */
export const PIN_WARNING = 'متكتبش هنا الرقم السري الحقيقي لفلاشتك.';
export const PIN_NOT_ENGLISH = 'اكتب الرقم السري بالإنجليزي (0–9 أو حروف إنجليزية) فقط.';
export const PIN_LENGTH = 'اكتب رقم افتراضي من 4 لـ 16 حرف أو رقم إنجليزي (مثلاً 1234).';
export const PIN_EXAMPLE = 'مثلاً 1234';

export const NOTE_START =
  'اختر مستنداً أو اضغط «اعتماد وتوقيع العينة (محاكاة)» لتوقيع المستندات الجاهزة بتوقيع تجريبي.';
export const NOTE_ALL_SIGNED =
  'كل المستندات الجاهزة اتوقعت بالمحاكاة. اضغط «إعادة ضبط العينة» للبدء من جديد.';
export const NOTE_RESET = 'تمت إعادة ضبط العينة لـ 6 مستندات افتراضية.';
export const noteCoded = (id: string) => `تم ربط كود الصنف التجريبي للمستند ${id}.`;
export const noteApproved = (id: string) => `تم اعتماد المستند ${id} ومستني الرقم السري الافتراضي.`;
export const noteSigned = (signature: string) => `تم توقيع العينة محلياً بدون فلاشة: ${signature}`;

/** What a made-up PIN may hold; an Arabic digit is left out, not turned into a Latin one. */
export function cleanPin(typed: string): { pin: string; hadArabicDigit: boolean } {
  return {
    pin: typed.replace(/[^A-Za-z0-9]/g, ''),
    hadArabicDigit: /[\u0660-\u0669\u06F0-\u06F9]/.test(typed),
  };
}
