/*
 * Turns the reply of a code registration into one Arabic line and a flag for errors. A missing
 * reply, a refusal and a run already under way return early, in that order, because none of them
 * carries the three lists. What remains is a full result, whose non-empty lists each add a part.
 */
import { CODES, counted } from '../shared/arabic-count';
import type { AnswerTo } from '../shared/messages';
import { faultText } from '../shared/not-on-phone';
import { textOf } from '../shared/records';
import type {} from './messages';

/** Codes bind the company that registers them. */
const OTHER_COMPANY_TEXT =
  'البوابة مفتوحة بشركة تانية غير شركة الحساب، فمسجّلناش أي كود. سجّل دخول بشركة الحساب، أو لو فواتيره بقت باسم الشركة المفتوحة اضغط «ابدأ الإدخال» وأكّد.';

/** What a registration came to, in one line for the owner. */
export function formatRegisterSummary(reply: AnswerTo<'portal-code-register'>): {
  text: string;
  isError: boolean;
} {
  if (!reply) return { text: 'لم يصل رد من البوابة.', isError: true };
  if ('error' in reply) {
    if (reply.error === 'PORTAL_LOGIN_REQUIRED')
      return {
        text: 'افتح بوابة الفاتورة الإلكترونية وسجّل دخول (أو فعّل الدخول التلقائي) وبعدين اضغط تاني.',
        isError: true,
      };
    if (reply.error === 'OTHER_COMPANY') return { text: OTHER_COMPANY_TEXT, isError: true };
    // An empty message drops its colon too: error "X" with message "Y" reads "(X: Y)", and alone
    // "(X)".
    const message = 'message' in reply ? textOf(reply.message) : '';
    const text = `تعذّر التسجيل على البوابة (${reply.error}${message && `: ${message}`}).`;
    return { text: faultText(reply, text), isError: true };
  }
  if ('alreadyRunning' in reply) return { text: 'لا توجد تغييرات.', isError: false };
  const { submitted, skipped, failed } = reply;
  const codes = submitted.map(({ itemCode }) => itemCode).join('، ');
  const failures = failed.map(({ name_ar, itemCode, error }) => `${name_ar || itemCode} (${error})`);
  const parts = [
    submitted.length &&
      `تم إرسال ${counted(submitted.length, CODES)} للبوابة بنجاح ✓ (${codes}) — حالتها الآن: بانتظار موافقة الضرائب وهيجيلك إشعار فور الموافقة أو الرفض.`,
    skipped.length && `مضاف مسبقاً (لم يُكرر): ${skipped.length}`,
    failed.length && `فشل ${failed.length}: ${failures.join(' · ')}`,
  ].filter(Boolean);
  // Two codes sent and one failed is no error; one failed and none sent is. With all three lists
  // empty the line says that nothing changed.
  return {
    text: parts.join(' — ') || 'لا توجد تغييرات.',
    isError: failed.length > 0 && submitted.length === 0,
  };
}
