import { expect, test } from 'vitest';
import { scheduleText, syncAgeText } from './sync-texts';

const NOW = Date.parse('2026-12-25T10:00:00Z');
const minutes = (count: number) => count * 60_000;

test.each([
  [0.3, 'محدّث الآن · 7 مستند'],
  [-5, 'محدّث الآن · 7 مستند'],
  [0.5, 'آخر مزامنة منذ 1 د · 7 مستند'],
  [89, 'آخر مزامنة منذ 1 س · 7 مستند'],
  [90, 'آخر مزامنة منذ 2 س · 7 مستند'],
  [23 * 60 + 30, 'آخر مزامنة منذ 1 يوم · 7 مستند'],
])('books read %s minutes ago', (age, text) => {
  expect(syncAgeText(NOW - minutes(age), 7, NOW)).toBe(text);
});

test.each([
  [{ enabled: false, intervalMinutes: 60 }, 'المزامنة التلقائية: يدوي فقط'],
  [{ intervalMinutes: 1440 }, 'المزامنة التلقائية: يومياً'],
  [
    { intervalMinutes: 60, lastAutoStatus: 'portal_login_needed', nextAutoSyncAt: NOW + minutes(5) },
    'تلقائي (كل ساعة) · افتح بوابة الضرائب لتنشيط الجلسة',
  ],
  [{ intervalMinutes: 30, nextAutoSyncAt: NOW + minutes(0.3) }, 'تلقائي (كل 30 دقيقة) · القادمة خلال 1 د'],
  [{ intervalMinutes: 240, nextAutoSyncAt: NOW + minutes(100) }, 'تلقائي (كل 4 ساعات) · القادمة خلال 2 س'],
])('the schedule %j', (schedule, text) => {
  expect(scheduleText(schedule, NOW)).toBe(text);
});
