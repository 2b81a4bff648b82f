import type { QueueItem } from '../../src/queue/records';

const NAMES = [
  'مؤسسة الدلتا للتجارة والتوزيع',
  'Cairo Fresh Markets',
  'شركة الأهرام للمقاولات العامة والتوريدات والاستيراد والتصدير والوكالات التجارية',
  'صيدليات الشفاء',
  'أحمد محمود عبد الرحمن',
];

/** Stored invoices, newest first: `kinds` repeats over them. */
export function invoices(count: number, kinds: Partial<QueueItem>[]): Record<string, QueueItem> {
  const items = Array.from({ length: count }, (_, index): QueueItem => {
    const seq = count - index;
    return {
      id: seq.toString(16).padStart(32, '0'),
      seq,
      internal_id: `INV-2026-${String(seq).padStart(4, '0')}`,
      buyer_name: NAMES[index % NAMES.length],
      issued_at: `2026-12-${24 - (index % 15)}T10:00:00Z`,
      total: 950.5 * (index + 1),
      currency: 'EGP',
      problems: [],
      detail: null,
      ...kinds[index % kinds.length],
    };
  });
  return Object.fromEntries(items.map((item) => [item.id, item]));
}

export const NEW: Partial<QueueItem> = { status: 'queued_review' };
export const VALID: Partial<QueueItem> = { status: 'valid', eta_uuid: 'PORTAL-UUID' };
export const FAILED: Partial<QueueItem> = { status: 'failed', error_text: '"PORTAL_VALIDATION: 400"' };
export const UNMAPPED: Partial<QueueItem> = {
  status: 'queued_review',
  problems: ['ITEM_CODE_UNMAPPED'],
  unmapped_codes: ['SKU-8841'],
};
export const WRONG_BUYER: Partial<QueueItem> = {
  status: 'queued_review',
  problems: ['BUYER_TAX_ID_INVALID'],
};
