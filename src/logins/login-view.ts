import type { LoginKind } from './login-kinds';
import type { CredentialStatus } from './records';

/** What a login card knows of its saved login: never the secret. */
export type LoginStatus = Omit<CredentialStatus, 'ok' | 'saved_at'> & { has_permission: boolean };

export const NO_LOGIN: LoginStatus = {
  saved: false,
  enabled: false,
  email_masked: '',
  username_masked: '',
  auto_failed: false,
  fail_reason: '',
  has_permission: false,
};

interface Pill {
  text: string;
  tone: 'muted' | 'bad' | 'wait' | 'ok';
}

export interface LoginView {
  pill: Pill;
  /** Something that the owner has to put right; mostly empty. */
  alert: string;
  identity: string;
  permission: Pill;
  toggle: string;
  /** The button switches the login on; else it pauses it. */
  togglesOn: boolean;
  readiness: { text: string; tone: 'wait' | 'ok' };
}

export function loginView({ words, store }: LoginKind, login: LoginStatus): LoginView {
  const { saved, enabled, auto_failed: failed, has_permission: permitted } = login;
  const ready = saved && enabled && !failed && permitted;
  return {
    pill: pillOf(login),
    alert: alertOf(words, login),
    identity: (store === 'sap' && login.username_masked) || login.email_masked,
    permission: permitted
      ? { text: 'مشفّر محلياً · الإذن مفعّل', tone: 'ok' }
      : { text: 'الإذن غير مفعّل', tone: 'wait' },
    toggle: failed
      ? 'إعادة التفعيل والمحاولة'
      : enabled && permitted
        ? 'إيقاف مؤقت'
        : 'تفعيل الدخول التلقائي',
    togglesOn: !enabled || failed || !permitted,
    readiness: ready
      ? { text: 'دخول تلقائي مفعّل ✓', tone: 'ok' }
      : { text: saved && failed ? 'راجع كلمة مرور البوابة' : 'افتح البوابة وسجّل دخول', tone: 'wait' },
  };
}

function pillOf({ saved, enabled, auto_failed, has_permission }: LoginStatus): Pill {
  if (!saved) return { text: 'غير مفعّل', tone: 'muted' };
  if (auto_failed) return { text: 'متوقف (تأكد من البيانات)', tone: 'bad' };
  if (!enabled) return { text: 'موقوف مؤقتاً', tone: 'wait' };
  if (!has_permission) return { text: 'محتاج إذن البوابة', tone: 'wait' };
  return { text: 'مفعّل تلقائياً ✓', tone: 'ok' };
}

function alertOf(words: LoginKind['words'], login: LoginStatus): string {
  if (login.saved && login.auto_failed) {
    const told = loginFailureText(login.fail_reason);
    const reason = told && ` (${told})`;
    return `${words.failed}${reason}. وقفنا الإعادة تلقائياً لحماية حسابك. حدّث كلمة المرور أو اضغط إعادة التفعيل.`;
  }
  return login.saved && login.enabled && !login.has_permission ? words.permissionOff : '';
}

const UNREADABLE = 'بيانات الدخول المحفوظة مش بتتفتح، احفظها من جديد';
const NO_FORM = 'صفحة تسجيل الدخول شكلها اتغيّر';

const REASONS = new Map([
  ['LOGIN_TIMEOUT_OR_REJECTED', 'البوابة ما دخلتناش في الوقت المتوقع'],
  ['LOGIN_INTERRUPTED', 'المتصفح اتقفل في نص المحاولة'],
  ['KEY_MISSING', UNREADABLE],
  ['CORRUPT_PAYLOAD', UNREADABLE],
  ['DECRYPT_FAILED', UNREADABLE],
  ['FORM_NOT_FOUND', NO_FORM],
  ['SUBMIT_FAILED', NO_FORM],
  ['INJECT_ERROR', NO_FORM],
  ['EXECUTE_FAILED', 'المتصفح منعنا من صفحة تسجيل الدخول'],
]);

/** The login page's own words stay as they are; a code that has no sentence says nothing to the owner. */
export function loginFailureText(reason: string): string {
  return REASONS.get(reason) ?? (/^[A-Z_]+$/.test(reason) ? '' : reason);
}
