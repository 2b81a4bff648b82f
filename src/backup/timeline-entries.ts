import type { Tone } from '../shared/tone';
import { compareText } from '../tax-engine/reading';
import type { SnapshotCounts } from './envelope/counts';
import type { CloudSnapshot } from './messages';
import type { SnapshotHead } from './timeline';

/** One snapshot as the owner sees it, wherever it lies. */
export interface TimelineEntry {
  id: string;
  createdAt: string;
  reason: string;
  /** Of the snapshot; "cloud" for one on the server that doesn't tell its own. */
  category: string;
  counts: Partial<SnapshotCounts>;
  hasLocal: boolean;
  hasCloud: boolean;
}

export const FILTERS = {
  all: { text: 'الكل', shows: () => true },
  action: { text: 'حسب العمليات', shows: ofCategory('action', 'manual') },
  schedule: { text: 'بالساعات واليوم', shows: ofCategory('hourly', 'daily') },
  restore_guard: { text: 'قبل / بعد الاسترجاع', shows: ofCategory('pre_restore', 'post_restore') },
  cloud: { text: 'السحابية (السيرفر)', shows: ({ hasCloud }: TimelineEntry) => hasCloud },
} as const;
export type Filter = keyof typeof FILTERS;

const BADGES: Readonly<Record<string, { text: string; tone: Tone }>> = {
  action: { text: 'حسب العمليات', tone: 'ready' },
  hourly: { text: 'تلقائي بالساعة', tone: 'ok' },
  daily: { text: 'تلقائي يومي', tone: 'ok' },
  pre_logout: { text: 'قبل تسجيل الخروج', tone: 'wait' },
  pre_restore: { text: 'قبل الاسترجاع', tone: 'wait' },
  post_restore: { text: 'بعد الاسترجاع ✓', tone: 'ok' },
  cloud: { text: 'نسخة سحابية', tone: 'ready' },
};

export function categoryBadge(category: string): { text: string; tone: Tone } {
  return (Object.hasOwn(BADGES, category) && BADGES[category]) || { text: 'نسخة يدوية', tone: 'muted' };
}

/** The snapshots of this device and of the server as one list, the newest first. */
export function timelineEntries(
  local: readonly SnapshotHead[],
  cloud: readonly CloudSnapshot[],
): TimelineEntry[] {
  const entries = new Map<string, TimelineEntry>();
  for (const { snapshotId: id, createdAt, reason, category, counts, syncedCloud } of local)
    entries.set(id, {
      id,
      createdAt,
      reason: reason || counts?.reason || 'نسخة احتياطية مشفرة',
      category: category || counts?.category || 'action',
      counts: counts ?? {},
      hasLocal: true,
      hasCloud: syncedCloud === true,
    });
  for (const { snapshot_id: id, created_at, counts = {} } of cloud) {
    const here = entries.get(id);
    if (here) here.hasCloud = true;
    else
      entries.set(id, {
        id,
        createdAt: created_at,
        reason: counts.reason || 'نسخة سحابية مشفرة على السيرفر',
        category: counts.category || 'cloud',
        counts,
        hasLocal: false,
        hasCloud: true,
      });
  }
  return [...entries.values()].sort((a, b) => compareText(b.createdAt ?? '', a.createdAt ?? ''));
}

/** The invoices of the books, and those of the queue that the portal didn't have yet. */
export function invoicesIn({ docs = 0, queued = 0 }: Partial<SnapshotCounts>): string {
  const ofBooks = docs || !queued ? [`فواتير: ${docs}`] : [];
  const ofQueue = queued ? [`فواتير في الطابور: ${queued}`] : [];
  return [...ofBooks, ...ofQueue].join(' · ');
}

/** How small it was made, such as "212 KB (-81%)"; empty when that saved nothing. */
export function savedSize({ rawBytes = 0, compressedBytes = 0 }: Partial<SnapshotCounts>): string {
  if (!(compressedBytes > 0 && rawBytes > compressedBytes)) return '';
  return `${kilobytes(compressedBytes)} (-${Math.round((1 - compressedBytes / rawBytes) * 100)}%)`;
}

export function kilobytes(bytes = 0): string {
  return `${Math.max(1, Math.round(bytes / 1024))} KB`;
}

function ofCategory(...categories: string[]) {
  return ({ category }: TimelineEntry) => categories.includes(category);
}
