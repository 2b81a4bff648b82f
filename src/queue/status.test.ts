import { expect, test } from 'vitest';
import { reasonsOf } from './reasons';
import type { QueueItem } from './records';
import { enteredItems, filterOf, localRecordOf, statusOf } from './status';

const submitted = (record: object) => ({ submitted: { A1: { at: 1, ...record } } as never });
const skipped = (code: string) => ({ skipped: { id: { code, at: 1 } } });

/** What the device knows beside the item, then the status and filter that the owner sees. */
const CASES: [item: Partial<QueueItem>, known: object, key: string, filter: string][] = [
  [{ status: 'queued_review' }, {}, 'new', 'waiting'],
  [{ status: 'approved' }, {}, 'approved', 'waiting'],
  [{ status: 'signing' }, {}, 'entering', 'waiting'],
  [{ status: 'submitted' }, {}, 'sent', 'done'],
  [{ status: 'valid' }, {}, 'valid', 'done'],
  [{ status: 'invalid' }, {}, 'problem', 'failed'],
  [{ status: 'failed' }, {}, 'problem', 'failed'],
  [{ status: 'rejected' }, {}, 'rejected', ''],
  [{ status: 'cancelled' }, {}, 'cancelled', ''],
  [{ status: 'posting' }, {}, 'entering', 'waiting'],
  [{ status: 'attention' }, {}, 'problem', 'failed'],
  [{}, {}, 'new', 'waiting'],
  [{ status: '' as never }, {}, 'new', 'waiting'],
  [{ status: 'queued_review', problems: ['DATE_INVALID'] }, {}, 'problem', 'failed'],
  [{ status: 'queued_review', problems: ['ITEM_CODE_PENDING_APPROVAL'] }, {}, 'code-pending', 'waiting'],
  [{ status: 'queued_review', problems: ['ITEM_CODE_PENDING'] }, {}, 'code-pending', 'waiting'],
  [
    { status: 'queued_review', problems: ['ITEM_CODE_PENDING_APPROVAL', 'DATE_INVALID'] },
    {},
    'problem',
    'failed',
  ],
  [{ status: 'queued_review', problems: ['DATE_INVALID', 'ITEM_CODE_UNMAPPED'] }, {}, 'needs-map', 'map'],
  [
    { status: 'queued_review', problems: ['ITEM_CODE_UNMAPPED'] },
    submitted({ state: 'submitted', problem: 'PORTAL_DUPLICATE' }),
    'problem',
    'failed',
  ],
  [{ status: 'approved' }, submitted({ state: 'posting' }), 'entering', 'waiting'],
  [{ status: 'approved', doc_kind: 'receipt', document: {} }, {}, 'approved', 'waiting'],
  // Of the account server's queue.
  [{ status: 'approved', doc_kind: 'receipt' }, {}, 'not-here', ''],
  [{ status: 'approved' }, submitted({ state: 'unknown' }), 'entering', 'waiting'],
  [{ status: 'valid' }, submitted({ state: 'posting' }), 'valid', 'done'],
  [{ status: 'submitted' }, submitted({ state: 'submitted', final: 'valid' }), 'valid', 'done'],
  [{ status: 'submitted' }, submitted({ state: 'submitted', final: 'invalid' }), 'problem', 'failed'],
  [{ status: 'submitted' }, submitted({ state: 'submitted', final: 'unsettled' }), 'sent', 'done'],
  [{ status: 'approved', legacy: true }, skipped('LEGACY_READY_FOR_SIGN'), 'new', 'waiting'],
  [{ status: 'approved' }, skipped('LEGACY_READY_FOR_SIGN'), 'problem', 'failed'],
  [{ status: 'approved', legacy: true }, skipped('BEFORE_INVOICE_START'), 'problem', 'failed'],
];

test.each(CASES)('%o with %o is %s under "%s"', (fields, known, key, filter) => {
  const item = { id: 'id', internal_id: 'A1', ...fields };
  const { submitted = {}, skipped = {} } = known as Record<string, never>;
  const label = statusOf(item, localRecordOf(item, enteredItems(submitted), skipped));
  expect([label.key, filterOf(label)]).toEqual([key, filter]);
});

test.each([true, false])(
  'an invoice of the older path says so, whether it still is one (%s) or not',
  (legacy) => {
    const item: QueueItem = { id: 'id', status: 'approved', legacy };
    const local = localRecordOf(item, enteredItems({}), { id: { code: 'LEGACY_READY_FOR_SIGN', at: 1 } });
    expect(reasonsOf(item, statusOf(item, local), local)).toEqual([
      { text: 'الفاتورة دي من إصدار قديم: اعتمدها تاني.', tone: 'bad' },
    ]);
  },
);

test("another company's invoice of the same number says nothing about this one", () => {
  const own = { state: 'submitted', at: 2, item_id: 'own' } as const;
  const other = { state: 'submitted', at: 1, item_id: 'other', problem: 'PORTAL_DUPLICATE' } as const;
  const entered = enteredItems({ A1: other, 'A1\n204815733': own });
  expect(entered({ id: 'own', internal_id: 'A1' })).toBe(own);
  expect(entered({ id: 'third', internal_id: 'A1' })).toBeUndefined();
});
