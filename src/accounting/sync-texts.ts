import type { ArchiveAutoSyncConfig } from '../archive/records';
import { counted, DAYS_AFTER, DOCUMENTS } from '../shared/arabic-count';

/** How fresh the books are, with the number of their documents. */
export function syncAgeText(syncedAt: number, documents: number, now = Date.now()): string {
  if (!syncedAt) return 'لم تُسحب بيانات بعد';
  const count = counted(documents, DOCUMENTS);
  const minutes = Math.max(Math.round((now - syncedAt) / 60_000), 0);
  const hours = Math.round(minutes / 60);
  if (minutes < 1) return `محدّث الآن · ${count}`;
  if (minutes < 60) return `آخر سحب منذ ${minutes} د · ${count}`;
  if (hours < 24) return `آخر سحب منذ ${hours} س · ${count}`;
  return `آخر سحب منذ ${counted(Math.round(hours / 24), DAYS_AFTER)} · ${count}`;
}

const FREQUENCIES: Record<number, string> = { 30: 'كل 30 دقيقة', 60: 'كل ساعة', 240: 'كل 4 ساعات' };

export function scheduleText(schedule: Partial<ArchiveAutoSyncConfig>, now = Date.now()): string {
  const { enabled, intervalMinutes = 0, lastAutoStatus, nextAutoSyncAt = 0 } = schedule;
  if (enabled === false || !(intervalMinutes > 0)) return 'السحب التلقائي: يدوي فقط';
  const frequency = FREQUENCIES[intervalMinutes] ?? 'يومياً';
  if (lastAutoStatus === 'portal_login_needed') return `تلقائي (${frequency}) · افتح البوابة لتنشيط الجلسة`;
  if (!(nextAutoSyncAt > now)) return `السحب التلقائي: ${frequency}`;
  const left = Math.max(Math.round((nextAutoSyncAt - now) / 60_000), 1);
  return `تلقائي (${frequency}) · القادم خلال ${left >= 60 ? `${Math.round(left / 60)} س` : `${left} د`}`;
}

/** Nothing is stored before the owner chooses: it then runs every hour. */
export function scheduleOf(
  stored: Partial<ArchiveAutoSyncConfig> | undefined,
): Partial<ArchiveAutoSyncConfig> {
  return { enabled: true, intervalMinutes: 60, ...stored };
}
