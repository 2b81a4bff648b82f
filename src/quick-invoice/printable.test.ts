import { expect, test } from 'vitest';
import { findCommands } from '../app/cockpit/search';
import { normalizePrintableDoc } from './printable';
import { sellerOf } from './seller';
import { summaryText } from './summary-text';

const EXPORT = {
  id: '1',
  internal_id: 'EXP-1',
  issued_at: '2026-12-24T10:00:00Z',
  currency: 'USD',
  total: 50_000,
  document: {
    receiver: { type: 'F', id: 'DE-1', name: 'Berlin GmbH', address: { street: 'Hauptstr. 1' } },
    netAmount: 50_000,
    totalAmount: 50_000,
    taxTotals: [{ taxType: 'T1', amount: 0 }],
  },
};
const BOOKED = {
  uuid: 'UU-1',
  internalId: 'B-1',
  dateIssued: '2026-12-24',
  currency: 'USD',
  counterpartyName: 'دلتا',
  counterpartyRin: '987654321',
  netAmount: 1000,
  vatAmount: 140,
  whtAmount: 10,
  totalAmount: 1130,
};

test('an export of 1,000 dollars says its amounts in pounds', () => {
  expect(summaryText(normalizePrintableDoc(EXPORT))).toBe(
    [
      'فاتورة ضريبية رقم: EXP-1',
      'التاريخ: 2026-12-24',
      'السادة / Berlin GmbH (ر.ض: DE-1)',
      'صافي القيمة: 50,000.00 EGP',
      'ضريبة القيمة المضافة: 0.00 EGP',
      'الإجمالي المستحق: 50,000.00 EGP',
    ].join('\n'),
  );
});

test.each([
  [{ internal_id: 'C-1', document: { documentType: 'C' } }, 'إشعار دائن'],
  [{ internal_id: 'R-1', doc_kind: 'receipt', document: { documentType: 'I' } }, 'إيصال إلكتروني'],
  [{ ...BOOKED, kind: 'debit' }, 'إشعار مدين'],
  [{ ...BOOKED, kind: 'invoice' }, 'فاتورة ضريبية'],
])('what is no invoice is not called one: %o', (document, title) => {
  expect(normalizePrintableDoc(document).title).toBe(title);
});

test('a document of the books brings its withholding and its id', () => {
  expect(summaryText(normalizePrintableDoc(BOOKED)).split('\n').slice(-3)).toEqual([
    'خصم تحت حساب الضريبة (T4): -10.00 EGP',
    'الإجمالي المستحق: 1,130.00 EGP',
    'رقم المستند على البوابة (UUID): UU-1',
  ]);
  const cancelled = summaryText(normalizePrintableDoc({ ...BOOKED, status: 'cancelled' }));
  expect(cancelled).toContain('مرفوضة أو ملغاة');
  expect(cancelled).not.toContain('المستحق');
});

test('of an invoice that only its total is known of, no tax is made up', () => {
  const text = summaryText(normalizePrintableDoc({ internal_id: 'S-1', total: 114, currency: 'EGP' }));
  expect(text).toContain('الإجمالي المستحق: 114.00 EGP');
  expect(text).not.toMatch(/صافي|ضريبة القيمة/);
});

const own = { name: 'شركتي', rin: '123456789' };

test.each([
  [
    'a purchase has its supplier as seller',
    { ...BOOKED, direction: 'purchase' },
    { sellerName: 'دلتا', buyerName: 'شركتي' },
  ],
  ['a refused one is not signed', { ...BOOKED, status: 'Rejected' }, { isVoid: true, sellerName: 'شركتي' }],
  ['one entered by hand has no id', { ...BOOKED, isManual: true }, { uuid: '' }],
  ['a table tax is told', { ...BOOKED, totalAmount: 1180 }, { other: 50 }],
  [
    "the account server's queue has no document",
    { internal_id: 'S-1', total: 114, currency: 'USD', detail: { net: 100, vat: 14 } },
    { currency: 'USD', net: 100, vat: 14, total: 114, other: 0, lines: [] },
  ],
  ['nothing at all', undefined, { invNo: '—', buyerName: 'مستهلك نهائي', total: 0 }],
])('%s', (_what, record, expected) => {
  expect(normalizePrintableDoc(record, own)).toMatchObject(expected);
});

test("no invoice gets the name of another of the accountant's companies", () => {
  const records = {
    quorvalen_run: { issuer: { name: 'النيل', rin: '111222333' } },
    quorvalen_submitted: {
      'INV-1': { state: 'submitted', at: 1, item_id: 'old', uuid: 'U-1', rin: '999888777' },
      'INV-1\n111222333': { state: 'submitted', at: 1, item_id: 'same', rin: '111222333' },
    },
  } as const;
  const token = { ok: true, summary: '', company: 'Delta', tax_last3: '777', at: 1 };
  const nile = { name: 'النيل', rin: '111222333' };
  expect(sellerOf(records, 'new')).toEqual(nile);
  for (const id of ['old', 'U-1']) expect(sellerOf(records, id)).toEqual({ name: '', rin: '999888777' });
  expect(sellerOf(records, 'same')).toEqual(nile);
  // Another token is plugged in by now.
  expect(sellerOf({ ...records, quorvalen_token_status: token }, 'new')).toEqual({ name: 'Delta', rin: '' });
  expect(sellerOf({ ...records, quorvalen_token_status: token }, 'same')).toEqual(nile);
});

test('the search finds invoices by number and customer, however his name is spelt, before the commands', () => {
  const items = ['INV-70', 'INV-7'].map((internal_id) => ({
    id: internal_id,
    internal_id,
    buyer_name: 'مؤسسة أحمد',
  }));
  const commands = [{ title: 'ما الجديد', sub: 'PDF' }];
  expect(findCommands(commands, items, '')).toEqual({ items: [], commands });
  expect(findCommands(commands, items, ' inv-7 ').items).toEqual(items);
  expect(findCommands(commands, items, 'موسسه احمد').items).toHaveLength(2);
  expect(findCommands(commands, items, 'pdf')).toEqual({ items: [], commands });
});
