/*
 * Pins the wording and the rounding of what the Connect pages show: failures, times, counts, row
 * faults and masked secrets. The cases sit mostly on the borders where the text changes.
 */
import { expect, test } from 'vitest';
import { parseTime } from '../shared/server-time';
import { errorText } from './error-texts';
import { maskToken, rowProblemText } from './texts';
import { formatNum, relTime } from './times';

test.each([
  [{ error: 'RATE_LIMITED' }, 'طلبات كتير، استنى شوية وجرّب تاني. (RATE_LIMITED)'],
  [{ error: 'X', message: 'db gone' }, 'حصل خطأ من السيرفر. (X · db gone)'],
  [{ error: 'TIMEOUT', message: 'GATEWAY_TIMEOUT' }, 'النظام اتأخر في الرد. جرّب تاني. (TIMEOUT)'],
  [{ error: 'WOO_HTTP_401' }, 'المستخدم أو مفتاح الـ API مش مقبول. (WOO_HTTP_401)'],
  [{ error: 'Failed to fetch' }, 'مقدرناش نوصل للنظام. راجع الإنترنت والرابط. (NETWORK_ERROR)'],
  [{ message: 'db gone' }, 'حصل خطأ. (db gone)'],
  [undefined, 'حصل خطأ.'],
])('a failed reply %j is told in a sentence', (reply, text) => {
  expect(errorText(reply)).toBe(text);
});

// Ten digits are taken as seconds and thirteen as milliseconds. A time without a zone is UTC,
// while "+02:00" moves 10:00 back to 08:00.
test.each([
  ['1767312000', '2026-01-02T00:00:00.000Z'],
  ['1767312000000', '2026-01-02T00:00:00.000Z'],
  [' 2026-01-02 10:00:00 ', '2026-01-02T10:00:00.000Z'],
  ['2026-01-02 10:00:00+02:00', '2026-01-02T08:00:00.000Z'],
  ['2026-01-02', '2026-01-02T00:00:00.000Z'],
])('the server time %s is read as %s', (value, time) => {
  expect(new Date(parseTime(value)).toISOString()).toBe(time);
});

// A time in the future, here -5, reads as just now. Units are rounded down: 86,399 seconds are
// 1,439 whole minutes, so 23 hours and not yet a day.
test.each([
  [-5, 'من لحظات'],
  [59, 'من لحظات'],
  [120, 'من دقيقتين'],
  [10 * 60, 'من 10 دقايق'],
  [11 * 60, 'من 11 دقيقة'],
  [24 * 3600 - 1, 'من 23 ساعة'],
  [3 * 86_400, 'من 3 أيام'],
])('a time %i seconds ago reads %s', (seconds, text) => {
  const now = Date.UTC(2026, 0, 2);
  expect(relTime(new Date(now - seconds * 1000).toISOString(), now)).toBe(text);
});

// Null counts as 0 but undefined as unknown, because `Number(null)` is 0. A secret of eight
// characters stays whole, since its first and last four would show all of it anyway; from nine on
// the middle is hidden behind sixteen dots, whatever its length.
test('counts, row faults and secrets are shown as far as they are known', () => {
  expect([1234.5, '12', null, undefined, 'x'].map(formatNum)).toEqual(['1,234.5', '12', '0', '—', '—']);
  expect(rowProblemText({ code: 'ITEM_CODE_MISSING', column: 'C' })).toBe('صف ? · عمود C: كود الصنف ناقص');
  expect(maskToken('12345678')).toBe('12345678');
  expect(maskToken('123456789')).toBe(`1234${'•'.repeat(16)}6789`);
});
