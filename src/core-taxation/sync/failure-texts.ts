import { faultText } from '../../shared/not-on-phone';
import { CORE_TAX_PORTAL } from '../../shared/settings';
import type { SapSyncFailure } from '../messages';

const WORKSPACE = new URL(CORE_TAX_PORTAL.workspaceOrigin).host;

const TEXTS: Record<string, (failure: SapSyncFailure) => string> = {
  SAP_TAB_NOT_OPEN: () =>
    `افتح بوابة ساب أولاً (${WORKSPACE} ← اختر شركتك ← الإقرارات ← الخدمات الضريبية) أو فعّل «الدخول التلقائي لبوابة ساب» من الصفحة الرئيسية ثم أعد المحاولة.`,
  SAP_AUTO_LOGIN_CAPTCHA: () =>
    'ظهر تحقق CAPTCHA أو OTP على بوابة ساب — أكمل التحقق في التبويب المفتوح ثم اضغط «تحديث من ساب» مرة أخرى.',
  SAP_AUTO_LOGIN_FAILED: ({ detail }) =>
    `تعذر الدخول التلقائي لساب (${detail || 'تأكد من اسم المستخدم وكلمة المرور'}) — وقفنا الإعادة تلقائياً لحماية حسابك.`,
  SAP_COOLDOWN_ACTIVE: ({ waitSeconds }) =>
    `حماية ضد الضغط على ساب: انتظر ${waitSeconds || 30} ثانية قبل المزامنة التالية.`,
  SAP_SESSION_EXPIRED: () => 'انتهت جلسة ساب — أعد تحميل تبويب ساب وسجّل الدخول ثم حاول مجدداً.',
  SAP_COMPANY_MISMATCH: () =>
    'المسجّل دخولها على ساب شركة أخرى غير المفتوحة في دفاترك — سجّل الدخول بهذه الشركة ثم أعد المحاولة.',
  SAP_TAXPAYER_UNKNOWN: () =>
    'بوابة ساب لم تذكر رقم التسجيل الضريبي للشركة المسجّل دخولها، فلم نحفظ شيئاً حتى لا تختلط الشركات — أعد المحاولة بعد قليل.',
};

/** What the owner reads of a reading that failed. */
export function syncFailureText(failure: SapSyncFailure, what = 'تعذرت مزامنة ساب'): string {
  return TEXTS[failure.error]?.(failure) ?? faultText(failure, `${what}: ${failure.error}`);
}
