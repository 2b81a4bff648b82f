import type { CredentialStatus } from '../core/neighbours';
import type { LoginKind } from './login-kinds';
import type { SavedLoginAnswer } from './messages';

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
      : { text: saved && failed ? 'راجع باسورد البوابة' : 'افتح البوابة وسجّل دخول', tone: 'wait' },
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
    const reason = login.fail_reason && ` (${login.fail_reason})`;
    return `${words.failed}${reason}. وقفنا الإعادة تلقائياً لحماية حسابك. حدّث الباسورد أو اضغط إعادة التفعيل.`;
  }
  return login.saved && login.enabled && !login.has_permission ? words.permissionOff : '';
}

/** True when the worker runs without the store of logins. */
export function isStoreMissing(answer: SavedLoginAnswer | undefined): boolean {
  return answer?.ok === false && answer.error.endsWith('_CRED_UNAVAILABLE');
}
