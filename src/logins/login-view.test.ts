import { expect, test } from 'vitest';
import { PORTAL_LOGIN, SAP_LOGIN } from './login-kinds';
import { loginView, NO_LOGIN } from './login-view';

const working = { ...NO_LOGIN, saved: true, enabled: true, has_permission: true };
const OPEN_PORTAL = 'افتح البوابة وسجّل دخول';

test.each([
  ['no login', NO_LOGIN, 'غير مفعّل', 'تفعيل الدخول التلقائي', OPEN_PORTAL],
  ['a working one', working, 'مفعّل تلقائياً ✓', 'إيقاف مؤقت', 'دخول تلقائي مفعّل ✓'],
  ['a paused one', { ...working, enabled: false }, 'موقوف مؤقتاً', 'تفعيل الدخول التلقائي', OPEN_PORTAL],
  [
    'one without permission',
    { ...working, has_permission: false },
    'محتاج إذن البوابة',
    'تفعيل الدخول التلقائي',
    OPEN_PORTAL,
  ],
  [
    'one that failed and is paused',
    { ...working, auto_failed: true, enabled: false },
    'متوقف (تأكد من البيانات)',
    'إعادة التفعيل والمحاولة',
    'راجع كلمة مرور البوابة',
  ],
])('%s', (_name, login, pill, toggle, readiness) => {
  const view = loginView(PORTAL_LOGIN, login);
  expect([view.pill.text, view.toggle, view.readiness.text]).toEqual([pill, toggle, readiness]);
  expect(view.togglesOn).toBe(toggle !== 'إيقاف مؤقت');
});

test.each([
  ['', 'ما تمتش. '],
  ['LOGIN_FAILED', 'ما تمتش. '],
  ['LOGIN_INTERRUPTED', 'ما تمتش (المتصفح اتقفل في نص المحاولة). '],
  ['Invalid user name', 'ما تمتش (Invalid user name). '],
])('a failure for the reason "%s" is told as "%s"', (fail_reason, words) => {
  const failed = { ...working, auto_failed: true, fail_reason };
  expect(loginView(SAP_LOGIN, failed).alert).toContain(words);
});
