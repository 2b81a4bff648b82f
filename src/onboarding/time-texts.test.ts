/*
 * Checks the clock, the Arabic wording for minutes and the chapter bounds, with negative,
 * fractional and non-numeric seconds among the cases.
 */
import { expect, test } from 'vitest';
import { clock, minutesLeft } from './time-texts';
import { chapterAt, chapterStart, VIDEO_SECS } from './video';

test.each([
  [18, '0:18'],
  [80, '1:20'],
  [59.9, '0:59'],
  [-3, '0:00'],
  ['soon', '0:00'],
])('%s seconds read %s', (seconds, text) => {
  expect(clock(seconds)).toBe(text);
});

test.each([
  [0, ''],
  [1, 'حوالي دقيقة فاضلة'],
  [2, 'حوالي دقيقتين فاضلين'],
  [6, 'حوالي 6 دقايق فاضلين'],
])('%s minutes are left', (minutes, text) => {
  expect(minutesLeft(minutes)).toBe(text);
});

test('each chapter runs from its start until the next one', () => {
  expect([1, 2, 3, 4].map(chapterStart)).toEqual([0, 18, 40, 60]);
  // Second 18 already belongs to chapter 2, while 80, the full length, still falls in chapter 4.
  expect([0, 17.9, 18, 59.9, VIDEO_SECS].map(chapterAt)).toEqual([1, 1, 2, 3, 4]);
});
