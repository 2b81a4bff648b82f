import { expect, test } from 'vitest';
import { ledgerDocument } from '../../tests/fakes/ledger-document';
import { copyable } from '../accounting/composer/examples';
import { documentFromSpec } from '../documents/document-from-spec';
import { EXPORT_TAX, STANDARD_TAX } from '../documents/usual-tax';
import { quickDocument } from '../localfirst/invoice/quick-document';
import type { QueueItem } from '../queue/records';
import { composerContext, offeredSales } from './composer-context';
import { copyOf } from './copied-form';
import {
  type Buyer,
  changed,
  emptyForm,
  furtherLine,
  type QuickForm,
  withBuyerType,
  withParty,
} from './quick-form';
import { messageOf, missingIn, strangeCodes } from './quick-message';
import { STARTERS } from './starters';
import { type ComposerTemplate, templateOf } from './template';
import { totalsOf } from './totals';

const buyer = (buyerName: string, buyerId: string, address: string, more: Partial<Buyer> = {}): Buyer => ({
  ...{ buyerName, buyerId, address, country: '' },
  buyerType: buyerId.length === 14 ? 'P' : 'B',
  ...more,
});
const VAT = { taxType: 'T1', subType: 'V009', rate: 14 };
const copied = (template: ComposerTemplate, code = '') => copyOf(template, 'INV-2', code);
const sale = (line: object, more: object = {}): ComposerTemplate => ({
  counterpartyName: 'دلتا',
  counterpartyRin: '123456789',
  lines: [{ desc: 'زيت', taxType: 'T1', subType: 'V009', rate: 14, ...line }],
  ...more,
});

test.each([
  ['three pieces at 100 in the books', sale({ qty: 3, sales: 300, net: 300 }), 342],
  ['a discount that the archive has no figure for', sale({ sales: 300, disc: 0, net: 250 }), 285],
  ['a price that does not come out even', sale({ qty: 3, sales: 100, net: 100 }), 114],
  ['a line with its net amount only', sale({ qty: 4, net: 200 }), 228],
  ['a queued line', sale({ qty: 2, unitPrice: 50, discount: 10 }), 102.6],
  ['no lines at all', { netAmount: 1000 }, 1140],
  ['withholding, which the books keep as a line', sale({ sales: 500 }, { whtRate: 1 }), 565],
  ['a withholding that the form does not offer', sale({ sales: 500 }, { whtRate: 2 }), 570],
])('a copy comes to the same: %s', (_what, template, total) => {
  const lines = [...(template.lines ?? []), { taxType: 'T4', net: 999, rate: 1 }];
  expect(totalsOf(copied({ ...template, lines })).total).toBeCloseTo(total, 2);
});

test.each([
  ['no tax', []],
  ['table tax alone', [{ taxType: 'T2', subType: 'Tbl01', rate: 15 }]],
  [
    'three taxes',
    [VAT, { taxType: 'T2', subType: 'Tbl01', rate: 8 }, { taxType: 'T4', subType: 'W001', rate: 1 }],
  ],
])('a queued invoice is written anew as it was, with %s', (_what, taxes) => {
  const line = { description: 'زيت', quantity: 3, unitPriceEgp: 100, discAmount: 30, taxes };
  const document = documentFromSpec({ receiver: { type: 'P' }, lines: [line] });
  const form = copied(templateOf({ id: '1', document } as QueueItem));
  const written = quickDocument({ ...messageOf(form, '') }, 'INV-2', '', {});
  expect(written.totalAmount).toBe(document.totalAmount);
  expect(totalsOf(form).total).toBeCloseTo(document.totalAmount, 5);
});

test('an owner without item codes gets lines without one; he who has some, his own', () => {
  const none = composerContext({ ledger: [], items: [], itemCodes: undefined, itemMap: undefined });
  const form = { ...copied(STARTERS[0]!.doc, none.defaultCode), buyerName: 'دلتا', buyerId: '123 456 789' };
  expect(missingIn(form)).toBeNull();
  expect(messageOf(form, none.defaultCode)).toMatchObject({
    buyer_type: 'B',
    buyer_id: '123456789',
    lines: [{ itemCode: '', unitPrice: 10_000 }],
  });
  const some = composerContext({
    ledger: [],
    items: [],
    itemCodes: { choices: [{ code: 'EG-1' }] },
    itemMap: {
      a: { external_code: 'a', egs_code: 'EG-0', portal_status: 'submitted' },
      b: { external_code: 'b', egs_code: 'EG-2' },
    },
  });
  expect(some.codes).toEqual([
    { code: 'EG-1', name: 'EG-1' },
    { code: 'EG-2', name: 'b' },
  ]);
  expect(some.defaultCode).toBe('EG-1');
});

const filled: QuickForm = {
  ...copied(sale({ qty: 1, unitPrice: 100 })),
  buyerName: 'دلتا',
};

test.each<[string, Partial<QuickForm>, RegExp | '']>([
  ['all there', {}, ''],
  ['no name', { buyerName: ' ' }, /اكتب اسم/],
  ['a consumer needs none', { buyerName: '', buyerType: 'P', buyerId: '' }, ''],
  ['a tax id of eight digits', { buyerId: '12345678' }, /9 أرقام/],
  ['one from abroad', { buyerId: 'DE123456789' }, /9 أرقام/],
  ["a telephone number for a person's", { buyerType: 'P', buyerId: '00201012345678' }, /أوله 2 أو 3/],
  ['a foreigner of no country', { buyerType: 'F' }, /اختار دولة/],
  ['one in Arabic digits', { buyerId: '١٢٣ ٤٥٦ ٧٨٩' }, ''],
  ['no price', { lines: emptyForm('', '').lines }, /سعر وحدة/],
  ['a credit note for no invoice', { kind: 'credit' }, /UUID/],
])('what is missing: %s', (_what, changes, text) => {
  const missing = missingIn({ ...filled, ...changes })?.text ?? '';
  if (text) expect(missing).toMatch(text);
  else expect(missing).toBe('');
});

test('a copy of an order in dollars asks for its price in pounds', () => {
  const order = { id: '1', total: 114, currency: 'USD', document: { receiver: { type: 'P' } } } as QueueItem;
  expect(missingIn(copied(templateOf(order)))?.text).toMatch(/سعر وحدة/);
});

test('only an address that the owner did not write follows the type of customer', () => {
  const form = emptyForm('', '');
  expect(withBuyerType(form, 'F').address).toBe('خارج مصر');
  expect(withBuyerType({ ...form, address: 'Berlin' }, 'B').address).toBe('Berlin');
  const known = [buyer('Delta', '123456789', 'طنطا')];
  expect(withParty({ ...form, buyerType: 'P', buyerName: ' delta ' }, known)).toMatchObject({
    buyerId: '123456789',
    buyerType: 'B',
    address: 'طنطا',
  });
});

test.each([
  ['a person known by 14 digits', '29001011234567', {}, { buyerId: '29001011234567', buyerType: 'P' }],
  ['a number that the owner wrote', '123456789', { buyerId: '987654321' }, { buyerId: '987654321' }],
  [
    'the number of the customer before',
    '123456789',
    { buyerId: '555555555', address: 'أسوان' },
    { buyerId: '123456789', address: 'الجيزة' },
  ],
  ['an address that he wrote', '123456789', { address: 'طنطا' }, { address: 'طنطا', buyerId: '123456789' }],
])('choosing a customer fills only what is empty: %s', (_, rin, typed, expected) => {
  const form = { ...emptyForm('', ''), buyerName: 'منى', ...typed };
  const known = [buyer('النيل', '555555555', 'أسوان'), buyer('منى', rin, 'الجيزة')];
  expect(withParty(form, known)).toMatchObject(expected);
});

test('a customer whom nobody knows yet takes over nothing of the one before', () => {
  const abroad = buyer('Berlin GmbH', 'DE 123-456789', 'Berlin', { buyerType: 'F', country: 'DE' });
  const known = [buyer('دلتا', '123456789', 'طنطا'), abroad];
  const form = { ...copied(sale({}, { receiverAddr: 'طنطا، شارع البحر' })), buyerName: 'شركة النور' };
  expect(withParty(form, known)).toMatchObject({ buyerId: '', address: 'القاهرة - مصر' });
  const own = { ...form, buyerId: '987654321', address: 'أسوان' };
  expect(withParty(own, known)).toEqual(own);
  const export_ = { ...form, ...abroad, buyerName: 'Paris SA' };
  expect(withParty(export_, known)).toMatchObject({
    buyerType: 'F',
    buyerId: '',
    country: '',
    address: 'خارج مصر',
  });
  expect(withParty({ ...form, buyerName: 'berlin gmbh' }, known)).toMatchObject({
    ...abroad,
    buyerName: 'berlin gmbh',
  });
});

test('the usual tax, and no other, follows the buyer abroad and back; who gets a receipt buys here', () => {
  const [line] = emptyForm('', '').lines;
  const taxes = ({ lines }: QuickForm) => lines.map(({ tax }) => tax);
  const form = { ...emptyForm('', ''), lines: [line!, { ...line!, tax: 'T1:V003:0' }] };
  const known = [
    buyer('Berlin GmbH', 'DE 1', 'Berlin', { buyerType: 'F', country: 'DE' }),
    buyer('دلتا', '123456789', 'طنطا'),
  ];
  const abroad = changed(form, withParty({ ...form, buyerName: 'Berlin GmbH' }, known));
  expect(taxes(abroad)).toEqual([EXPORT_TAX, 'T1:V003:0']);
  expect(furtherLine(abroad, '').tax).toBe(EXPORT_TAX);
  expect(taxes(changed(abroad, withParty({ ...abroad, buyerName: 'دلتا' }, known)))).toEqual(taxes(form));
  expect(taxes(changed(abroad, { kind: 'receipt' }))).toEqual(taxes(form));
  // Sold to him here.
  const taxed = { ...abroad, lines: [line!] };
  expect(taxes(changed(taxed, { buyerName: 'Paris SA', buyerType: 'F' }))).toEqual([STANDARD_TAX]);
  expect(furtherLine(taxed, '').tax).toBe(STANDARD_TAX);
  const free = { ...form, lines: [{ ...line!, tax: EXPORT_TAX }] };
  expect(taxes(changed(free, { buyerType: 'P' }))).toEqual([EXPORT_TAX]);
});

test('a number from abroad is none of an Egyptian company', () => {
  const abroad: QuickForm = { ...emptyForm('', ''), buyerType: 'F', buyerId: 'DE123456789' };
  expect(withBuyerType(abroad, 'B').buyerId).toBe('');
  expect(withBuyerType({ ...abroad, buyerType: 'B' }, 'F').buyerId).toBe('DE123456789');
});

test.each([
  [
    'a buyer abroad of whose number the books keep the digits',
    { isExport: true, counterpartyRin: '4711' },
    'F',
    '',
  ],
  [
    'a person with a number of 14 digits',
    { counterpartyRin: '29001011234567', receiverType: 'B' },
    'P',
    '29001011234567',
  ],
])('a copy makes up no buyer: %s', (_, template, buyerType, buyerId) => {
  expect(copied(sale({}, template))).toMatchObject({ buyerType, buyerId });
});

test("a code that is none is refused, and one that is not the owner's is asked about", () => {
  const form = (itemCode: string): QuickForm => ({ ...filled, lines: [{ ...filled.lines[0]!, itemCode }] });
  expect(missingIn(form('XYZ'))?.text).toMatch(/XYZ/);
  expect(missingIn(form('EG-100200300-7'))).toBeNull();
  const own = [{ code: 'EG-100200300-1' }];
  expect(strangeCodes(form('EG-100200300-7'), own)).toMatchObject({ field: 'qvn-qi-code-0' });
  expect([strangeCodes(form('eg-100200300-1'), own), strangeCodes(form('EG-1'), [])]).toEqual([null, null]);
});

test('earlier invoices are offered once, the newest first, without refused ones and purchases', () => {
  const item = (internal_id: string, issued_at: string, more: object = {}): QueueItem => ({
    id: internal_id + issued_at,
    internal_id,
    issued_at,
    document: { receiver: { type: 'F', id: 'X-1', name: 'Berlin GmbH' }, invoiceLines: [] },
    ...more,
  });
  const book = { direction: 'sale', status: 'valid', kind: 'invoice', counterpartyRin: '', whtAmount: 0 };
  const { allDocs, diverse, parties } = composerContext({
    ledger: [
      {
        ...book,
        internalId: 'B-1',
        uuid: 'u',
        dateIssued: '2026-12-02',
        counterpartyName: 'أحمد',
        vatAmount: 5,
      },
      { ...book, internalId: 'P-1', uuid: 'p', dateIssued: '2026-12-09', direction: 'purchase' },
    ] as never,
    items: [
      item('Q-1', '2026-12-03'),
      item('Q-1', '2026-12-01'),
      item('Q-2', '2026-12-04', { eta_status: 'Invalid' }),
      item('Q-3', '2026-12-05', { document: null }),
    ],
    itemCodes: undefined,
    itemMap: undefined,
  });
  expect(allDocs.map(({ internalId }) => internalId)).toEqual(['Q-1', 'B-1']);
  expect(diverse.map(({ badge }) => badge)).toEqual(['آخر فاتورة', 'مستهلك B2C']);
  expect(parties.map(({ buyerName }) => buyerName)).toEqual(['Berlin GmbH', 'أحمد']);
  expect(copied(templateOf(item('Q-1', ''))).buyerId).toBe('X-1');
});

test('whoever has a till still finds the invoices that he wrote', () => {
  const receipts = Array.from({ length: 200 }, (_, number) =>
    ledgerDocument({ internalId: `POS-${number}`, dateIssued: '2026-02-01', source: 'eta_receipt' }),
  );
  const written = ledgerDocument({
    internalId: 'INV-7',
    dateIssued: '2026-01-05',
    counterpartyRin: '204118736',
  });
  const ledger = [...receipts, written];
  const { copied } = offeredSales(ledger);
  const { allDocs } = composerContext({ ledger, items: [], itemCodes: undefined, itemMap: undefined });
  for (const offered of [copied, allDocs, copyable(ledger, 'sale').offered])
    expect(offered[0]).toMatchObject({ internalId: 'INV-7' });
});

test('a long ledger offers its newest sales, an example of each kind, and every buyer', () => {
  const sale = (number: number, more: object = {}) => {
    const dateIssued = new Date(Date.UTC(2026, 0, 1) - number * 86_400_000).toISOString();
    return ledgerDocument({ internalId: `S-${number}`, dateIssued, counterpartyName: 'Delta', ...more });
  };
  const ledger = Array.from({ length: 300 }, (_, number) => sale(number));
  ledger.push(sale(300, { isExport: true, vatAmount: 0 }), sale(301, { counterpartyName: 'Nile' }));
  const none = { items: [], itemCodes: undefined, itemMap: undefined };
  const { copied, others } = offeredSales(ledger);
  expect(copied.length + others.length).toBeLessThan(110);
  expect(composerContext({ ledger: [...copied, ...others], ...none })).toEqual(
    composerContext({ ledger, ...none }),
  );
});
