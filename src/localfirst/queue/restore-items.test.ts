import '../../../tests/fakes/locks';
import { beforeEach, expect, test } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';
import type { KnownEntries } from '../../shared/known-entries';
import { usePlatform } from '../../shared/platform';
import type { Fields } from '../../shared/records';
import { localQueuePart } from './backup-part';
import { idAtSource } from './item-identity';
import { KEY_LOCAL_QUEUE, type LocalQueueItem } from './records';
import { stateHashOf } from './restore-items';
import { settledRecords } from './settled';

let platform: FakePlatform;
beforeEach(() => {
  platform = fakePlatform();
  usePlatform(platform);
});

const invoice = (status: string, totalAmount: number, more: Fields = {}) => {
  const document = { dateTimeIssued: '2026-12-02T10:00:00Z', receiver: { id: '100' }, totalAmount };
  const names = { id: 'odoo:1001', internal_id: '1001', doc_kind: 'invoice', source: 'odoo' };
  return { ...names, status, document, content_hash: `${totalAmount}`, attempt: 1, ...more };
};

const totalling = (total: number, more: Fields = {}) => ({
  source_total: { total, currency: 'EGP' },
  ...more,
});

/** What stands after a restore: the total, and the state or what keeps the invoice back. */
async function restored(there: Fields, here: Fields, replace: boolean | KnownEntries, ...beside: Fields[]) {
  await platform.storage.local.set({ [KEY_LOCAL_QUEUE]: { [String(here.id)]: here } });
  // A restore that was cut off runs anew.
  for (const _ of [1, 2])
    await localQueuePart.putBack(
      { [KEY_LOCAL_QUEUE]: Object.fromEntries([there, ...beside].map((item) => [item.id, item])) },
      replace === true,
      typeof replace === 'object' ? replace : undefined,
    );
  const items = Object.values(platform.storage.local.records[KEY_LOCAL_QUEUE] as Record<string, Fields>);
  return items.map(({ document, status, problems }) => {
    const { totalAmount } = document as Fields;
    return `${totalAmount} ${(problems as string[])[0] ?? status}`;
  });
}

test.each([
  ['approved', {}, '57 review', '114 approved'],
  ['signing', {}, '57 review', '114 signing'],
  ['rejected', {}, '57 review', '114 rejected'],
  ['rejected', { error_text: 'PORTAL_REFUSED' }, '114 rejected', '114 rejected'],
  ['submitted', { uuid: 'U-1' }, '114 submitted', '114 submitted'],
  ['valid', { uuid: 'U-1' }, '114 valid', '114 valid'],
])('one that waits here meets its older state, "%s" %o', async (status, more, beside, back) => {
  const there = invoice(status, 114, more);
  expect(await restored(there, invoice('review', 57), false)).toEqual([beside]);
  expect(await restored(there, invoice('review', 57), true)).toEqual([back]);
});

const TAKEN = { problems: ['INVOICE_NUMBER_IN_USE'] };

test.each([
  ['approved', {}, { problems: ['INVOICE_WITHDRAWN'] }, '114 INVOICE_WITHDRAWN'],
  ['rejected', {}, { problems: ['INVOICE_WITHDRAWN'] }, '57 rejected'],
  ['approved', {}, totalling(0, { problems: ['TOTALS_DO_NOT_ADD_UP'] }), '57 TOTALS_DO_NOT_ADD_UP'],
  ['approved', {}, totalling(57, { problems: ['TOTALS_DO_NOT_ADD_UP'] }), '57 approved'],
  ['approved', {}, totalling(114), '57 approved'],
  // Its row there had told its owner that this device sends it.
  ['rejected', { is_restored: true, ...TAKEN }, {}, '114 review'],
  ['rejected', TAKEN, {}, '57 INVOICE_NUMBER_IN_USE'],
  // There it goes under another number.
  ['rejected', { is_restored: true, ...TAKEN, copied_as: '1002' }, {}, '57 INVOICE_NUMBER_IN_USE'],
])(
  '"%s" %o there, after the state here, meets what is known here: %o',
  async (status, there, here, expected) => {
    const held = invoice('review', 114, here);
    const had = await stateHashOf(held as unknown as LocalQueueItem);
    const known = { here: new Set<string>(), there: new Set([had]) };
    const given = invoice(status, 57, { ...totalling(57), ...there });
    expect(await restored(given, held, known)).toEqual([expected]);
  },
);

test.each([
  ['approved', 'approved', ['57 approved', '114 INVOICE_NUMBER_IN_USE']],
  ['approved', 'valid', ['57 valid', '114 INVOICE_NUMBER_IN_USE']],
  ['approved', 'rejected', ['57 rejected', '114 approved']],
  ['valid', 'approved', ['57 approved']],
  ['valid', 'rejected', ['57 rejected', '114 valid']],
])('a number that stands for another sale here: %s there, %s here', async (there, here, expected) => {
  for (const replace of [false, true])
    expect(await restored(invoice(there, 114, { id: 'quick:1' }), invoice(here, 57), replace)).toEqual(
      expected,
    );
});

test.each([
  ['refused', { error_text: 'NUMBER_TAKEN' }],
  ['rejected', {}],
  ['taken back by its source', { status: 'review', problems: ['INVOICE_WITHDRAWN'] }],
])('one that was %s here is valid if the portal had it from the other device', async (_, more) => {
  const given = (total: number) => ({ source_total: { total, currency: 'EGP' } });
  const refused = invoice('rejected', 57, { ...given(57), ...more });
  const valid = invoice('valid', 114, { ...given(114), uuid: 'U-1' });
  expect(await restored(valid, refused, false)).toEqual(['114 valid']);
  // What its source said before that is no news.
  const items = platform.storage.local.records[KEY_LOCAL_QUEUE] as Record<string, LocalQueueItem>;
  expect(items['odoo:1001']!.source_change).toBeUndefined();
  expect(await restored(refused, valid, false)).toEqual(['114 valid']);
});

test('an e-receipt that an older version took for valid stays refused once the portal has found it invalid', async () => {
  const sent = { doc_kind: 'receipt', uuid: 'U-1' };
  const refused = invoice('rejected', 57, { ...sent, error_text: 'Invalid' });
  expect(await restored(invoice('valid', 57, sent), refused, false)).toEqual(['57 rejected']);
});

test('a refused one comes back also where another sale has its number here', async () => {
  const refused = invoice('rejected', 114, { id: 'quick:1', error_text: 'Invalid' });
  expect(await restored(refused, invoice('approved', 57), false)).toEqual(['57 approved', '114 rejected']);
});

test('the same sale under another id comes back once', async () => {
  const there = invoice('approved', 57, { id: 'odoo-moved:1001' });
  expect(await restored(there, invoice('review', 57), false)).toEqual(['57 review']);
});

test('an equal sale that its owner wrote on another computer under the same number waits for another', async () => {
  const written = (id: string, hour: number) => {
    const sale = invoice('review', 57, { id, source: 'manual', content_hash: id });
    return { ...sale, document: { ...sale.document, dateTimeIssued: `2026-12-02T${hour}:00:00Z` } };
  };
  expect(await restored(written('there', 10), written('here', 12), false)).toEqual([
    '57 review',
    '57 INVOICE_NUMBER_IN_USE',
  ]);
});

test('an invoice and a receipt of one number and price, uploaded on two computers, stand beside each other', async () => {
  const uploaded = (doc_kind: string) => invoice('valid', 57, { id: doc_kind, doc_kind, source: 'excel' });
  expect(await restored(uploaded('receipt'), uploaded('invoice'), false)).toEqual(['57 valid', '57 valid']);
});

test.each([
  ['valid', 0, 114, 57],
  ['invalid', 0, 114, 57],
  ['valid', 20, 114, 77],
  ['valid', 57, 114, undefined],
  ['valid', 57, 57, undefined],
])(
  'one that is %s by now tells what its source said here since, less the %i that have a credit note, where it came to %i',
  async (status, credited, total, expected) => {
    const told = (total: number) => ({ source_total: { total, currency: 'EGP' } });
    const names = { id: 'odoo:1002', internal_id: '1002', original_id: 'odoo:1001' };
    const note = invoice('review', credited, { ...names, ...told(credited) });
    const [left, held] = [invoice(status, 114, told(114)), invoice('review', total, told(57))];
    // Its source may have renumbered it once it was cancelled.
    const id = 'odoo:1001#W-1';
    await restored({ ...left, id }, { ...held, id }, false, note);
    const { [KEY_LOCAL_QUEUE]: items } = platform.storage.local.records;
    const item = (items as Record<string, LocalQueueItem>)[id]!;
    expect([item.status, item.source_change?.total]).toEqual([status, expected]);
  },
);

test.each([
  ['57 review', 57],
  ['57 approved', 114],
])("a refund's note is %s where its source gave 114 there, and %i here", async (expected, total) => {
  const note = invoice('approved', 57, { id: 'odoo:1002', internal_id: '1002', original_id: 'odoo:1001' });
  const sold = (status: string, total: number) =>
    invoice(status, 114, { source_total: { total, currency: 'EGP' } });
  const [, back] = await restored(sold('approved', 114), sold('review', total), false, note);
  expect(back).toBe(expected);
});

test.each([
  ['review', 57],
  ['approved', 114],
])(
  "a refund's note here is %s once its invoice, refused here, is back as valid with the %i that its source gave there",
  async (expected, total) => {
    const sold = (status: string, total: number, more: Fields) =>
      invoice(status, total, { source_total: { total, currency: 'EGP' }, ...more });
    const refused = sold('rejected', 114, { error_text: 'Invalid', uuid: 'U-1' });
    const note = invoice('approved', 57, { id: 'odoo:1002', internal_id: '1002', original_id: refused.id });
    await platform.storage.local.set({ [KEY_LOCAL_QUEUE]: { [refused.id]: refused, [note.id]: note } });
    const valid = sold('valid', total, { uuid: 'U-2' });
    await localQueuePart.putBack({ [KEY_LOCAL_QUEUE]: { [valid.id]: valid } }, false);
    const items = platform.storage.local.records[KEY_LOCAL_QUEUE] as Record<string, LocalQueueItem>;
    expect([items[valid.id]!.status, items[note.id]!.status]).toEqual(['valid', expected]);
  },
);

test.each([
  ['comes back', 57, {}, undefined],
  ['comes back', 20, {}, 57],
  // A shop that cancels the rest of an order says what has a credit note.
  ['was through long ago', 57, {}, 57],
  // A copy is offered with what its source says now.
  ['comes back', 57, { status: 'cancelled', awaits_copy: true }, 57],
])(
  'a refund that %s, of %i, may be all that changed its invoice: %o',
  async (came, refunded, more, expected) => {
    const told = (total: number) => ({ total, currency: 'EGP' });
    const valid = invoice('valid', 114, { source_total: told(114) });
    const here = { ...valid, source_change: told(57), ...more };
    const names = { id: 'odoo:1002', internal_id: '1002', original_id: valid.id };
    const note = invoice('review', refunded, { ...names, source_total: told(refunded) });
    if (came !== 'comes back') {
      const company = { id: 'local', formerId: '' };
      await platform.storage.local.set(settledRecords([note as unknown as LocalQueueItem], company));
    }
    await restored(valid, here, false, note);
    const items = platform.storage.local.records[KEY_LOCAL_QUEUE] as Record<string, LocalQueueItem>;
    expect(items[valid.id]!.source_change?.total).toBe(expected);
  },
);

test.each([
  ['waits', 'review', 'copy', true],
  ['was given up here', 'rejected', undefined, undefined],
])(
  'a cancelled sale that was copied there is copied here, too, if the copy %s, and its refund is then for its owner',
  async (_, status, followed_by, recalled) => {
    const cancelled = invoice('cancelled', 114);
    const copy = invoice('review', 57, {
      id: 'copy',
      internal_id: '1002',
      source: 'manual',
      source_id: cancelled.id,
    });
    const given = { [cancelled.id]: { ...cancelled, followed_by: 'copy' }, copy };
    const names = { id: 'odoo:1003', internal_id: '1003', original_id: idAtSource(cancelled.id) };
    const [refund, givenUp] = [invoice('review', 57, names), { ...copy, status }];
    const here = { [cancelled.id]: cancelled, refund, ...(status === 'rejected' && { copy: givenUp }) };
    await platform.storage.local.set({ [KEY_LOCAL_QUEUE]: here });
    await localQueuePart.putBack({ [KEY_LOCAL_QUEUE]: given }, false);
    const items = platform.storage.local.records[KEY_LOCAL_QUEUE] as Record<string, Fields>;
    expect([items[cancelled.id]!.followed_by, items[names.id]!.recalled]).toEqual([followed_by, recalled]);
  },
);
