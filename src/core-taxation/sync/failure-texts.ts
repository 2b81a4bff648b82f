/*
 * Turns the error code of a failed reading into the Arabic sentence that the owner sees. Codes
 * that call for a step by the owner have a whole sentence of their own; the others give a short
 * reason that is put behind a heading chosen by the caller. An unknown code still yields a
 * sentence, so a new code can be raised elsewhere before it has a text here.
 */
import { loginFailureText } from '../../logins/login-view';
import { counted, SECONDS } from '../../shared/arabic-count';
import { faultText } from '../../shared/not-on-phone';
import { CORE_TAX_PORTAL } from '../../shared/settings';
import type { SapSyncFailure } from '../messages';

const WORKSPACE = new URL(CORE_TAX_PORTAL.workspaceOrigin).host;

/**
 * Functions rather than plain strings, since some sentences take the failure's detail or its
 * waiting time.
 */
const TEXTS: Record<string, (failure: SapSyncFailure) => string> = {
  SAP_TAB_NOT_OPEN: () =>
    `افتح بوابة ساب أولاً (${WORKSPACE} ← اختر شركتك ← الإقرارات ← الخدمات الضريبية) أو فعّل «الدخول التلقائي لبوابة ساب» من «إعدادات الفلاشة والدخول التلقائي» ثم أعد المحاولة.`,
  SAP_AUTO_LOGIN_CAPTCHA: () =>
    'ظهر تحقق CAPTCHA أو OTP على بوابة ساب — أكمل التحقق في التبويب المفتوح ثم اضغط «تحديث من ساب» مرة أخرى.',
  SAP_AUTO_LOGIN_FAILED: ({ detail }) =>
    `تعذر الدخول التلقائي لساب (${loginFailureText(detail ?? '') || 'تأكد من اسم المستخدم وكلمة المرور'}) — وقفنا الإعادة تلقائياً لحماية حسابك.`,
  // A missing or zero waitSeconds is told as 30 seconds.
  SAP_COOLDOWN_ACTIVE: ({ waitSeconds }) =>
    `حماية ضد الضغط على ساب: انتظر ${counted(waitSeconds || 30, SECONDS)} قبل التحديث التالي.`,
  SAP_SESSION_EXPIRED: () => 'انتهت جلسة ساب — أعد تحميل تبويب ساب وسجّل الدخول ثم أعد المحاولة.',
  SAP_COMPANY_MISMATCH: () =>
    'المسجّل دخولها على ساب شركة أخرى غير المفتوحة في دفاترك — سجّل الدخول بهذه الشركة ثم أعد المحاولة.',
  SAP_TAXPAYER_UNKNOWN: () =>
    'بوابة ساب لم تذكر رقم التسجيل الضريبي للشركة المسجّل دخولها، فلم نحفظ شيئاً حتى لا تختلط الشركات — أعد المحاولة بعد قليل.',
};

/** Why something failed that needs no step of its own. */
const REASONS: Record<string, string> = {
  SAP_PERMISSION_REQUIRED: 'المتصفح لم يأخذ موافقتك على قراءة بوابة ساب. أعد المحاولة ووافق.',
  SAP_SYNC_ALREADY_RUNNING: 'قراءة أخرى من ساب تعمل الآن. انتظر حتى تنتهي.',
  SAP_SYNC_REQUIRED_FIRST: 'حدّث موقفك من ساب أولاً.',
  SAP_NOT_LOGGED_IN_OR_NO_ACCOUNT: 'لا تظهر على ساب شركة مسجّل دخولها. اختر شركتك هناك ثم أعد المحاولة.',
  NO_PDF_CONTENT: 'الخطاب مسجّل على ساب بدون ملف.',
  PDF_NOT_AVAILABLE_FOR_FORM: 'ساب لا تتيح ملفاً لهذا الإقرار.',
};
/**
 * Tests only how the code begins, so a code such as SAP_HTTP_500 matches without an entry of its
 * own.
 */
const PORTAL_SILENT = /^SAP_(HTTP|RATE_LIMITED|NETWORK|CIRCUIT|ANSWER|LIST)/;

/** What the owner reads of a reading that failed. */
export function syncFailureText(failure: SapSyncFailure, what = 'تعذر التحديث من ساب'): string {
  const { error } = failure;
  // An exact entry goes before the pattern; what fits neither is put down to the lost connection
  // with the tab.
  const reason =
    REASONS[error] ??
    (PORTAL_SILENT.test(error)
      ? 'البوابة لم ترد الآن كما يجب. أعد المحاولة بعد قليل.'
      : 'انقطع الاتصال بتبويب ساب. اتركه مفتوحاً وأعد المحاولة.');
  // A sentence from TEXTS stands alone, and then neither the heading nor the reason is used.
  return TEXTS[error]?.(failure) ?? faultText(failure, `${what}: ${reason}`);
}
