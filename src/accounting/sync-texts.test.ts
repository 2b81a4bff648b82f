import { expect, test } from 'vitest';
import { scheduleText, syncAgeText } from './sync-texts';

const NOW = Date.parse('2026-12-25T10:00:00Z');
const minutes = (count: number) => count * 60_000;

test.each([
  [0.3, 'محدّث الآن · 7 مستندات'],
  [-5, 'محدّث الآن · 7 مستندات'],
  [0.5, 'آخر سحب منذ 1 د · 7 مستندات'],
  [89, 'آخر سحب منذ 1 س · 7 مستندات'],
  [90, 'آخر سحب منذ 2 س · 7 مستندات'],
  [23 * 60 + 30, 'آخر سحب منذ يوم واحد · 7 مستندات'],
])('books read %s minutes ago', (age, text) => {
  expect(syncAgeText(NOW - minutes(age), 7, NOW)).toBe(text);
});

test.each([
  [{ enabled: false, intervalMinutes: 60 }, 'السحب التلقائي: يدوي فقط'],
  [{ intervalMinutes: 1440 }, 'السحب التلقائي: يومياً'],
  [
    { intervalMinutes: 60, lastAutoStatus: 'portal_login_needed', nextAutoSyncAt: NOW + minutes(5) },
    'تلقائي (كل ساعة) · افتح البوابة لتنشيط الجلسة',
  ],
  [{ intervalMinutes: 30, nextAutoSyncAt: NOW + minutes(0.3) }, 'تلقائي (كل 30 دقيقة) · القادم خلال 1 د'],
  [{ intervalMinutes: 240, nextAutoSyncAt: NOW + minutes(100) }, 'تلقائي (كل 4 ساعات) · القادم خلال 2 س'],
])('the schedule %j', (schedule, text) => {
  expect(scheduleText(schedule, NOW)).toBe(text);
});
