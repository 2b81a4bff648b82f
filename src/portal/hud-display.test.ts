import { expect, test } from 'vitest';
import { sanitizePortalHud } from '../submissions/portal-hud';
import { hudProgress, isOldNews, resolveHudDisplay } from './hud-display';

test.each([
  ['under review', { portal_pending: 1, portal_valid: 2 }, 'قيد المراجعة', false],
  ['refused', { portal_state: 'invalid', portal_valid: 1 }, 'مرفوضة على البوابة', false],
  ['all refused', { portal_invalid: 2 }, 'مرفوضة على البوابة', false],
  ['partly accepted', { portal_invalid: 2, portal_valid: 1 }, '1 مقبولة · 2 مرفوضة', false],
  ['accepted', { portal_valid: 2 }, 'مقبولة ✓', true],
  ['without a verdict', {}, 'تم التقديم بنجاح', true],
])('a finished run %s', (_case, verdict, title, isPassing) => {
  const display = resolveHudDisplay(sanitizePortalHud({ phase: 'done', ...verdict }))!;
  expect(display.title).toBe(title);
  expect(isOldNews(display, 0, 60_000)).toBe(false);
  expect(isOldNews(display, 0, 60_001)).toBe(isPassing);
});

test('no phase outside the table shows the panel', () => {
  for (const run of [undefined, { phase: 'idle' }, { phase: 'constructor' }, { phase: 3 }])
    expect(resolveHudDisplay(sanitizePortalHud(run))).toBeNull();
});

test.each([
  ['entering', 3, 10, 30],
  ['entering', 0, 10, 15],
  ['verifying', 12, 10, 100],
  ['done', 0, 10, 100],
  ['entering', 0, 0, null],
  ['waiting_pin', 3, 10, null],
])('%s with %i of %i fills %s %%', (phase, done, total, percentage) => {
  expect(hudProgress(sanitizePortalHud({ phase, done, total }))).toBe(percentage);
});
