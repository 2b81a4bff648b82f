import type { NoPortalTab } from '../../logins/logged-in-tab';
import { loginFailureText } from '../../logins/login-view';
import { monthLabel } from '../../tax-engine/periods';
import type { ArchiveSyncResult } from '../sync/sync-range';

/** What the progress says to the owner. */

export const CANCELLING = 'جاري الإيقاف المنظم وحفظ ما تم سحبه…';
export const FAILED =
  'تعذر استكمال سحب الفواتير مؤقتاً — تم إرسال تقرير فني للفريق وسنحاول الاستكمال تلقائياً.';
export const CUT_OFF =
  'السحب وقف لأن المتصفح قفل الإضافة في نصه — اللي اتسحب محفوظ. ابدأ السحب تاني عشان نكمّل الباقي.';

export function begin({
  repairStatuses,
  hydrateOnly,
}: {
  repairStatuses: boolean;
  hydrateOnly: boolean;
}): string {
  if (repairStatuses) return 'جاري التحقق من حالات الفواتير (صالح / غير صالح / ملغي / مرفوض) مع البوابة…';
  return hydrateOnly
    ? 'جاري التحقق من جلسة البوابة لاستكمال تفاصيل الفواتير تلقائياً بدون تكرار…'
    : 'الخطوة 1/4: التحقق من جلسة البوابة (وفتح تبويب مؤقت في الخلفية إن لزم)…';
}

export function noLogin({ error, message = '' }: NoPortalTab): string {
  if (error === 'AUTO_LOGIN_CAPTCHA')
    return 'البوابة طلبت رمز تحقق (CAPTCHA) — أكمله في التبويب المفتوح ثم ابدأ السحب مرة أخرى.';
  const reason = loginFailureText(message);
  return error === 'AUTO_LOGIN_FAILED'
    ? `فشل الدخول التلقائي للبوابة${reason && ` (${reason})`} — سجّل دخولك يدوياً في التبويب المفتوح.`
    : 'افتح بوابة الفاتورة الإلكترونية وسجّل دخولك أولاً (أو فعّل الدخول التلقائي) ثم أعد المحاولة.';
}

export function loginLost(stored: number, failure: NoPortalTab | null): string {
  const why = noLogin(failure ?? { ok: false, error: 'PORTAL_LOGIN_REQUIRED' });
  return `جلسة البوابة انتهت في نص السحب (المستندات المحفوظة: ${stored}). ${why}`;
}

export function networkLost(stored: number): string {
  return `انقطع الاتصال بالإنترنت مؤقتاً — المستندات المحفوظة: ${stored}، وسيستكمل السحب تلقائياً فور عودة الاتصال.`;
}

export function cancelled({ addedCount, duplicateSkippedCount, totalStored }: ArchiveSyncResult): string {
  return `تم إيقاف السحب بأمان. المستندات الجديدة: ${addedCount} (مكرر تم تجاهله: ${duplicateSkippedCount} · الإجمالي: ${totalStored}).`;
}

export function done(result: ArchiveSyncResult, closedTempTab: boolean): string {
  const { addedCount, updatedCount, duplicateSkippedCount, totalStored, breakdown, missingMonths } = result;
  const { sales, purchases, credits, debits } = breakdown;
  const missing = [
    missingMonths.length > 0 && `كل مستندات ${missingMonths.map(monthLabel).join('، ')}`,
    result.unfinishedCount > 0 && `تفاصيل مستندات (عددها ${result.unfinishedCount})`,
  ].filter(Boolean);
  const outcome = missing.length
    ? `البوابة ما ردتش ب${missing.join(' ولا ب')} — ابدأ السحب تاني عشان نكمّلها. جديد: ${addedCount}`
    : `تم السحب بنجاح ✓ — جديد: ${addedCount}`;
  const updated = updatedCount > 0 ? ` · محدّث: ${updatedCount}` : '';
  const { closedReceiptsCount: untold, outOfReachMonths } = result;
  const receipts = untold ? ` · إيصالات البوابة قافلة تفاصيلها، فضريبتها لسه ناقصة: ${untold}` : '';
  const [latest = '', ...earlier] = outOfReachMonths;
  const lacking = latest
    ? ` · البوابة بتدّي آخر 1,000 إيصال بس، فإيصالات ${monthLabel(latest)}${earlier.length ? ' واللي قبله' : ''} مش كلها هنا: كمّلها من البوابة قبل ما تقدّم إقرارها`
    : '';
  const closed = closedTempTab ? ' · تم إغلاق تبويب البوابة المؤقت تلقائياً.' : '';
  return `${outcome}${updated}${receipts}${lacking} · مكرر تم تجاهله: ${duplicateSkippedCount} · الإجمالي: ${totalStored} (مبيعات ${sales} · مشتريات ${purchases} · دائن ${credits} · مدين ${debits})${closed}`;
}
