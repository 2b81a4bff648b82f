import { expect, test } from 'vitest';
import { cancellableUuid, canEdit, canRetry, canSelect } from './item';
import type { QueueItem } from './records';
import { canReject, isUnderWay, itemsOf, queueTable } from './table';

function stored(...items: Partial<QueueItem>[]) {
  const entries = items.map((item, index) => [`id${index}`, { id: `id${index}`, ...item }]);
  return { quorvalen_q_items: Object.fromEntries(entries) };
}

test('every invoice is counted and found by its filter; the newest 200 are drawn', () => {
  const records = stored(
    ...Array.from({ length: 250 }, (_, seq) => ({ seq, status: 'valid' as const })),
    { status: 'failed' },
    { seq: 900, status: 'rejected' },
  );
  const { rows, found, counts } = queueTable(records, 'done');
  expect(counts).toEqual({ all: 252, waiting: 0, map: 0, done: 250, failed: 1 });
  expect([rows.length, found]).toEqual([200, 250]);
  expect(rows[0]?.item.seq).toBe(249);
  expect(queueTable(records, 'failed').rows).toHaveLength(1);
});

test('news of the run leave the table of invoices as it is', () => {
  const records = stored({ status: 'valid' });
  expect(itemsOf({ ...records, quorvalen_run: { phase: 'done' } })).toBe(itemsOf(records));
  expect(Object.values(itemsOf(stored({ status: 'failed' })))).toMatchObject([{ status: 'failed' }]);
});

test('an approved e-receipt is under way from when it is sent until its outcome is known', () => {
  const records = stored({ status: 'approved', doc_kind: 'receipt' });
  const sent = { state: 'unknown', at: 1, item_id: 'id0' } as const;
  const isLeaving = (record?: object) =>
    queueTable(
      { ...records, quorvalen_submitted: record ? { R: { ...sent, ...record } } : {} },
      'all',
    ).rows.map(isUnderWay);
  expect([isLeaving(), isLeaving({}), isLeaving({ problem: 'NEEDS_ATTENTION' })]).toEqual([
    [false],
    [true],
    [true],
  ]);
});

test('an invoice that another device announced and never came back for can be given up, a lost one can not', () => {
  const records = stored({ status: 'approved' }, { status: 'approved', doc_kind: 'receipt' });
  const lost = { state: 'unknown', at: 1, item_id: 'id1', problem: 'NEEDS_ATTENTION' } as const;
  const quorvalen_q_skipped = { id0: { code: 'HELD_ELSEWHERE', at: 1 } };
  const { rows } = queueTable({ ...records, quorvalen_submitted: { R: lost }, quorvalen_q_skipped }, 'all');
  expect(rows.map((row) => [row.isLost, canReject(row)])).toEqual([
    [true, true],
    [true, false],
  ]);
});

test('an invoice can be cancelled as long as no note on it stands', () => {
  const sale = { status: 'valid', eta_uuid: 'U1' } as const;
  const note = { document: { documentType: 'c', references: ['7'] }, referred: { 7: { uuid: 'U1' } } };
  const offered = (...notes: Partial<QueueItem>[]) =>
    queueTable(stored(sale, ...notes.map((one) => ({ ...note, ...one }) as never)), 'all')
      .rows.filter(({ item }) => item.eta_uuid === 'U1')
      .map(({ cancellable }) => cancellable);
  expect(offered({ status: 'queued_review' }, { status: 'rejected' }, { status: 'cancelled' })).toEqual([
    'U1',
  ]);
  expect([offered({ status: 'approved' }), offered({ status: 'valid' })]).toEqual([[''], ['']]);
});

test.each<[number, string, { total: number; isCancelled?: true }, number | undefined, true?]>([
  [50, 'manual', { total: 100 }, 150],
  [100, 'manual', { total: 100 }, undefined],
  [100, 'woo', { total: 100 }, 200],
  [100, 'manual', { total: 50, isCancelled: true }, 100],
  [200, 'manual', { total: 50, isCancelled: true }, undefined],
  [0, 'manual', { total: 300, isCancelled: true }, undefined],
  // Another one stands for the sale, unless this one is to be copied.
  [200, 'manual', { total: 300 }, undefined],
  [200, 'manual', { total: 300 }, 0, true],
])(
  'after a credit note over %i from "%s" an invoice of which its system says %j came to %j',
  (credited, source, now, before, awaits_copy) => {
    const source_change = { before: 200, currency: 'EGP', ...now };
    const sale = { status: 'valid', eta_uuid: 'U1', source_change, awaits_copy } as const;
    const note = {
      status: 'valid',
      document: { documentType: 'C', references: ['U1'] },
      source,
      total: credited,
    };
    const { rows } = queueTable(stored(sale, note as never), 'all');
    expect(rows.find(({ item }) => item.eta_uuid)?.item.source_change?.before).toBe(before);
  },
);

test.each([
  [50, 100],
  [150, undefined],
])(
  'where its system has given back %i of an invoice that its owner credited, %j is left to copy',
  (given, left) => {
    const source_change = { before: 200, total: 150, currency: 'EGP' };
    const sale = { status: 'valid', eta_uuid: 'U1', awaits_copy: true, source_change } as const;
    const note = { status: 'valid', document: { documentType: 'C', references: ['U1'] } };
    const notes = [
      { ...note, source: 'manual', total: 200 - given },
      { ...note, source: 'woo', total: given },
    ];
    const { rows } = queueTable(stored(sale, ...(notes as never[])), 'all');
    expect(rows.find(({ item }) => item.eta_uuid)?.item.source_change?.total).toBe(left);
  },
);

const document = { invoiceLines: [{}] } as never;

test.each<[Partial<QueueItem>, string]>([
  [{ status: 'queued_review', document }, 'select edit'],
  [{ status: 'queued_review' }, 'select'],
  [{ status: 'approved', document }, 'select edit'],
  [{ status: 'failed', document }, 'select edit retry'],
  [{ status: 'invalid', problems: ['DATE_TOO_OLD'], document }, 'select edit'],
  [{ status: 'signing', document }, ''],
  [{ status: 'posting', document }, ''],
  [{ status: 'valid', eta_uuid: 'U', document }, 'cancel'],
  [{ status: 'valid', eta_uuid: 'U', document, doc_kind: 'receipt' }, ''],
  [{ status: 'valid' }, ''],
  [{ status: 'submitted', eta_status: 'Valid', uuid: 'U' }, 'cancel'],
  [{ status: 'cancelled', eta_status: 'Valid', uuid: 'U' }, ''],
])('%o offers "%s"', (fields, offers) => {
  const item = { id: '1', ...fields };
  const rules = { select: canSelect, edit: canEdit, retry: canRetry, cancel: cancellableUuid };
  const offered = Object.entries(rules).filter(([, holds]) => holds(item));
  expect(offered.map(([name]) => name).join(' ')).toBe(offers);
});
