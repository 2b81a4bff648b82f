import { expect, test } from 'vitest';
import type { RunRecord } from '../submissions/records';
import { runView } from './run-view';

test.each<[RunRecord | undefined, pill: string, button: string | undefined]>([
  [undefined, 'جاهز', 'ابدأ الإدخال'],
  [{ phase: 'done', portal_state: 'valid', portal_pending: 2 }, 'قيد المراجعة', 'ابدأ الإدخال'],
  [{ phase: 'done', portal_state: 'invalid', portal_valid: 3 }, 'مرفوضة من البوابة', 'ابدأ الإدخال'],
  [{ phase: 'done', portal_valid: 3, portal_invalid: 2 }, '3 مقبولة · 2 مرفوضة', 'ابدأ الإدخال'],
  [{ phase: 'done', portal_valid: 3 }, 'مقبولة ✓', 'ابدأ الإدخال'],
  [{ phase: 'done' }, 'تم', 'ابدأ الإدخال'],
  [{ phase: 'blocked' }, 'واقف', 'جرّب تاني'],
  [{ phase: 'waiting_login' }, 'بانتظار تسجيل الدخول', undefined],
  [{ phase: 'updating', text: 'بنحدّث البرنامج' }, 'جاهز', undefined],
])('%o shows "%s" and offers %s', (run, pill, button) => {
  const view = runView(run, 'review');
  expect([view.pill.text, view.button?.text]).toEqual([pill, button]);
});

test('the runner’s own sentence goes first, the issuer is named as far as it is known', () => {
  const issuer = { name: 'النيل', branch: '0', rin: '123456789' };
  const run = { phase: 'waiting_pin', text: 'اكتب الرقم', issuer, taxRin: '123456789' } as const;
  // Somebody else has logged in since.
  expect(runView({ ...run, taxRin: '987654321' }, 'auto').issuer).toBe('');
  expect(runView(run, 'auto')).toMatchObject({
    text: 'اكتب الرقم',
    issuer: 'المُصدِر: النيل · فرع 0',
    pin: true,
  });
});
