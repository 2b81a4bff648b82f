import { expect, test } from 'vitest';
import { backupThatNeedsKey } from './backup-that-needs-key';

const NEEDS_KEY = { ok: false, error: 'KEY_REQUIRED_FOR_CLOUD_RESTORE' };
const LIST = { ok: true, snapshots: [{ created_at: '2026-12-20T08:00:00Z', counts: { docs: 37 } }, {}] };

test.each([
  ['came back by itself', async () => ({ ok: true }), LIST, ''],
  ['broke', () => Promise.reject(new Error('damaged')), LIST, ''],
  ['is gone by now', async () => NEEDS_KEY, { ok: true, snapshots: [] }, ''],
  ['needs the key', async () => NEEDS_KEY, LIST, 'آخر نسخة مشفرة بتاريخ 2026-12-20 (37 مستند · 1 شركة) — '],
])('a backup that %s', async (_name, autoRestoreFromCloudIfEmpty, list, text) => {
  const found = await backupThatNeedsKey({ autoRestoreFromCloudIfEmpty }, async () => list);
  expect(found.split('اضغط')[0]).toBe(text);
});
