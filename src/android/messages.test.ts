import { beforeEach, expect, test } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../tests/fakes/platform';
import { EXTENSION_ID } from '../../tests/world/signing-app/signing-app';
import { equationProblems } from '../documents/checks/equation-problems';
import { usePlatform } from '../shared/platform';
import { type Fields, fieldsOf, listOf } from '../shared/records';
import { EXTENSION_ID as PUBLISHED_ID } from '../shared/settings';
import type { AndroidBridge } from './bridge';
import { phoneMessages } from './messages';

let stored: FakePlatform['storage']['local'];
const answer = phoneMessages({ getTokenStatus: () => '' } as AndroidBridge, '0.1.12');
const ask = async (type: string, fields: object = {}) => fieldsOf(await answer({ type, ...fields }));

beforeEach(() => {
  const platform = fakePlatform();
  usePlatform(platform);
  stored = platform.storage.local;
  stored.records = {
    quorvalen_account: { linked: true, email: 'mona@nile.example', company_id: '12', local_first: true },
  };
});

const LINE = { description: 'شاي', itemCode: 'EG-123456789-1001', quantity: 2, unitPrice: 50 };
const write = (invoice: object = {}, approve_now = true) =>
  ask('local-quick-invoice-create', {
    invoice: {
      internal_id: 'Q-1',
      buyer_type: 'B',
      buyer_id: '987-654-321',
      buyer_name: 'شركة النيل',
      lines: [LINE],
      ...invoice,
    },
    approve_now,
  });
const items = () => Object.values(fieldsOf(stored.records.quorvalen_local_queue)).map(fieldsOf);
const rows = () => Object.values(fieldsOf(stored.records.quorvalen_q_items)).map(fieldsOf);
const documentOf = (item: Fields | undefined) => fieldsOf(item?.document);

test.each([
  ['a plain one', {}, 114, [['T1', 14]]],
  [
    'with tax withheld',
    { wht_rate: 3 },
    111,
    [
      ['T1', 14],
      ['T4', 3],
    ],
  ],
  ['of a foreign buyer', { buyer_type: 'F', buyer_country: 'DE', buyer_id: 'P7788' }, 100, [['T1', 0]]],
  ['with a discount above its worth', { lines: [{ ...LINE, discount: 150 }, LINE] }, 114, [['T1', 14]]],
  // 99.99999, of which 14 percent are 13.9999986: the authority adds up five decimals.
  ['of thirds', { lines: [{ ...LINE, quantity: 3, unitPrice: 33.33333 }] }, 113.99999, [['T1', 14]]],
])('the total of an invoice %s', async (_, invoice, total, taxes) => {
  expect(await write(invoice)).toMatchObject({ ok: true, status: 'approved', problems: [] });
  const { totalAmount, taxTotals } = documentOf(items()[0]);
  expect(equationProblems(documentOf(items()[0]))).toEqual([]);
  expect(totalAmount).toBe(total);
  expect(listOf(taxTotals).map((tax) => Object.values(fieldsOf(tax)))).toEqual(taxes);
});

test.each([
  ['no number', { internal_id: ' ' }, { ok: false, error: 'INVOICE_NO_REQUIRED' }],
  ['no line', { lines: [] }, { ok: false, error: 'NO_LINES' }],
  [
    'a price that is none',
    { lines: [{ ...LINE, unitPrice: '5O' }] },
    { ok: false, error: 'INVOICE_UNREADABLE' },
  ],
  [
    'a line without a code',
    { lines: [{ ...LINE, itemCode: '' }] },
    { status: 'queued_review', problems: ['ITEM_CODE_UNMAPPED'] },
  ],
  [
    'a person who buys for much',
    { buyer_type: 'P', buyer_id: '', lines: [{ ...LINE, quantity: 1, unitPrice: 25_000, taxRate: 0 }] },
    { status: 'queued_review', problems: ['BUYER_ID_REQUIRED_OVER_THRESHOLD'] },
  ],
])('an invoice with %s is not approved', async (_, invoice, reply) => {
  expect(await write(invoice)).toMatchObject(reply);
});

test('an edit works everything out anew, until the invoice was entered', async () => {
  const { id } = await write({ wht_rate: 3 });
  const [line] = listOf(documentOf(items()[0]).invoiceLines).map(fieldsOf);
  const patch = {
    doc_kind: 'invoice',
    buyer_type: 'B',
    buyer_id: '12',
    buyer_name: 'شركة الدلتا',
    wht_rate: 1,
    lines: [
      {
        ...LINE,
        unitType: 'EA',
        discount: line!.discount,
        quantity: 4,
        taxType: 'T1',
        subType: 'V010',
        taxRate: 5,
      },
    ],
  };
  expect(await ask('local-invoice-edit', { id, patch })).toMatchObject({ ok: true });
  // 200 and 5 percent, less 1 percent withheld.
  expect(rows()).toMatchObject([
    { total: 208, buyer_name: 'شركة الدلتا', status: 'queued_review', problems: ['BUYER_TAX_ID_INVALID'] },
  ]);
  expect(await ask('q-approve', { ids: [id] })).toMatchObject({
    done: 0,
    results: [{ error: 'ITEM_HAS_PROBLEMS' }],
  });
  expect(await ask('local-invoice-edit', { id, patch: { buyer_id: '987-654-321' } })).toMatchObject({
    ok: true,
  });
  expect(await ask('q-approve', { ids: [id] })).toMatchObject({ ok: true, done: 1 });
  expect(rows()).toMatchObject([
    { total: 208, status: 'approved', document: { receiver: { id: '987654321' } } },
  ]);

  // As a computer's backup brings it.
  const entered = { [id as string]: { ...items()[0], status: 'submitted', uuid: 'U1' } };
  stored.records.quorvalen_local_queue = entered;
  expect(await ask('local-invoice-edit', { id, patch })).toEqual({
    ok: false,
    error: 'CANNOT_EDIT_AFTER_SUBMIT',
  });
  expect(await ask('q-reject', { ids: [id, 'gone'] })).toMatchObject({ done: 0 });
  expect(stored.records.quorvalen_local_queue).toEqual(entered);
});

test('a line is taken out and another gets a discount; table tax is for a computer', async () => {
  const { id } = await write({ lines: [LINE, { ...LINE, description: 'سكر', quantity: 1, unitPrice: 100 }] });
  const left = { line: 1, discount: { rate: 10, amount: 10 } };
  const edit = (line: object) => ask('local-invoice-edit', { id, patch: { lines: [line] } });
  expect(await edit({ ...left, tableRate: 8 })).toEqual({ ok: false, error: 'NOT_ON_PHONE' });
  expect(await edit({ ...left, tableRate: 0 })).toMatchObject({ ok: true });
  expect(rows()).toMatchObject([{ total: 102.6, detail: { lines: [{ description: 'سكر' }] } }]);
});

test('what the phone would reckon otherwise stays as it is', async () => {
  const { id } = await write();
  const [item] = items();
  const document = documentOf(item);
  const [line] = listOf(document.invoiceLines).map(fieldsOf);
  const dollars = { currencySold: 'USD', amountSold: 1, currencyExchangeRate: 50, amountEGP: 50 };
  const foreign = { ...item, document: { ...document, invoiceLines: [{ ...line, unitValue: dollars }] } };
  stored.records.quorvalen_local_queue = { [id as string]: foreign };
  const patch = { buyer_name: 'اسم تاني' };
  expect(await ask('local-invoice-edit', { id, patch })).toEqual({ ok: false, error: 'NOT_ON_PHONE' });
  expect(items()).toEqual([foreign]);
});

test('two changes at once are both kept', async () => {
  await Promise.all([
    write({ internal_id: 'Q-1' }),
    write({ internal_id: 'Q-2' }),
    ask('local-connect-save', { params: { kind: 'odoo', url: 'https://odoo.example', api_key: 'secret' } }),
    ask('local-connect-save', { params: { kind: 'woocommerce', store_url: 'https://shop.example' } }),
    ask('local-item-map-set', { params: { external_code: 'TEA', egs_code: 'EG-123456789-1001' } }),
    ask('local-item-map-set', { params: { external_code: 'SUGAR', egs_code: 'EG-123456789-1002' } }),
    ask('local-pos-rules-set', { pos: { branch_code: '7' } }),
    ask('local-settings-set', { settings: { doc_kind: 'receipt' } }),
  ]);
  expect(items().map(({ internal_id, seq }) => [internal_id, seq])).toEqual([
    ['Q-1', 1],
    ['Q-2', 2],
  ]);
  // Nobody reads these systems until a computer has their keys.
  expect(stored.records.quorvalen_connect_conns).toMatchObject([
    { kind: 'odoo', status: 'needs_setup' },
    { kind: 'woocommerce', status: 'needs_setup' },
  ]);
  expect(JSON.stringify(stored.records)).not.toContain('secret');
  expect(stored.records.quorvalen_local_item_map).toHaveProperty('TEA');
  expect(stored.records.quorvalen_local_item_map).toHaveProperty('SUGAR');
  expect(stored.records.quorvalen_local_settings).toMatchObject({
    doc_kind: 'receipt',
    pos: { branch_code: '7' },
  });
});

test('a number that is taken is refused, and a text that is no message too', async () => {
  await write();
  expect(await write({ buyer_name: 'غيره' })).toEqual({
    ok: false,
    error: 'DUPLICATE_INVOICE_DIFFERENT_CONTENT',
  });
  expect(await answer('q-sync')).toEqual({ ok: false, error: 'INVALID_MESSAGE' });
});

test('the id that the phone tells is the published one', () => {
  expect(PUBLISHED_ID).toBe(EXTENSION_ID);
});
