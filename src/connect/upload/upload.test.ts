import '../../../tests/fakes/locks';
import 'fake-indexeddb/auto';
import { readFileSync } from 'node:fs';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { fakeCompanyState } from '../../../tests/fakes/company-state';
import { type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';
import { DEFAULT_LOCAL_SETTINGS as SETTINGS } from '../../company/settings-record';
import type { ItemMap } from '../../item-codes/item-map';
import { KEY_LOCAL_QUEUE, type LocalQueueItem } from '../../localfirst/queue/records';
import { ensureLocalAdapterForAccount } from '../../localfirst/queue/runtime';
import { useDeviceQueue } from '../../queue/chosen-queue';
import { contentHashOf } from '../../shared/content-hash';
import { usePlatform } from '../../shared/platform';
import { fieldsOf } from '../../shared/records';
import { figureIn, taxRateIn } from './columns/cells';
import { dateReader, isInFuture } from './columns/dates';
import { autoDetectUploadFields } from './columns/fields';
import { says, WORDS, type Words } from './columns/words';
import { localUploadCommit } from './commit';
import { joinSheets } from './joined-sheets';
import { NOT_IN_FILE, type UploadMapping, type UploadReport } from './messages';
import { localUploadPreview } from './preview';

let platform: FakePlatform;
beforeEach(() => {
  platform = fakePlatform();
  usePlatform(platform);
  fakeCompanyState();
  useDeviceQueue(null);
});

const ACCOUNT = {
  linked: true,
  email: 'a@b.example',
  company_id: '12',
  local_first: true,
  checked_at: 1,
} as const;
const CODES: ItemMap = {
  'SUN-OIL-1L': { external_code: 'SUN-OIL-1L', egs_code: 'EG-123456789-1001', unit_type: 'LTR' },
};

async function preview(content: string | Buffer, file_name = 'sales.csv') {
  const reply = await localUploadPreview({ file_name, file_b64: Buffer.from(content).toString('base64') });
  if (!reply.ok) throw new Error(reply.error);
  return reply.body;
}

async function upload(
  content: string | Buffer,
  change: Partial<UploadMapping> = {},
  settings = {},
  map: ItemMap = {},
  file_name?: string,
): Promise<UploadReport> {
  const { upload_id, mapping } = await preview(content, file_name);
  const reply = await localUploadCommit({ upload_id, mapping: { ...mapping, ...change } }, ACCOUNT, map, {
    ...SETTINGS,
    ...settings,
  });
  if (!reply.ok) throw new Error(reply.error);
  return reply.body;
}

const queued = () =>
  Object.values((platform.storage.local.records[KEY_LOCAL_QUEUE] ?? {}) as Record<string, LocalQueueItem>);

test('each kind of words knows its example', () => {
  const kinds = Object.keys(WORDS) as Words[];
  expect(kinds.filter((kind) => !says(WORDS[kind][1], kind))).toEqual([]);
});

describe('the columns of a file', () => {
  test.each([
    [
      'Invoice No,Date,Customer,Tax ID,SKU,Item,Qty,Price,VAT,Currency,Country',
      'invoice_no,date,buyer_name,buyer_tax_id,item_code,item_name,qty,unit_price,vat,currency,buyer_country',
    ],
    [
      'رقم الفاتورة,التاريخ,اسم العميل,الرقم الضريبي,كود الصنف,اسم الصنف,الكمية,سعر الوحدة,الخصم,ضريبة القيمة المضافة',
      'invoice_no,date,buyer_name,buyer_tax_id,item_code,item_name,qty,unit_price,discount,vat',
    ],
    ['رقم الفاتوره,إسم المشترى,الرقم الضريبى', 'invoice_no,buyer_name,buyer_tax_id'],
    ['Bill To,رقم الفاتورة الضريبية,Bill_To Address', 'buyer_name,invoice_no,buyer_address'],
    ['اسم العميل,عنوان العميل,السعر', 'buyer_name,buyer_address,unit_price'],
    ['Tax ID of buyer,Invoice nr.,Taxes,Amount', 'buyer_tax_id,invoice_no,vat,unit_price'],
    [
      'رقم التسجيل الضريبي,رقم الفاتورة,اسم المنتج,السعر قبل الضريبة,قيمة الضريبة',
      'buyer_tax_id,invoice_no,item_name,unit_price,vat',
    ],
  ])('%s', (headers, fields) => {
    const found = autoDetectUploadFields(headers.split(','));
    const expected = fields.split(',').map((field, column) => [field, headers.split(',')[column]]);
    expect(found).toEqual(Object.fromEntries(expected));
  });

  test.each([
    ['السعر شامل الضريبة'],
    ['السعر بعد الضريبة'],
    ['سعر البيع للمستهلك'],
    ['Qty,Amount', 'qty'],
    ['Name'],
    ['Customer Code'],
    ['Email Address'],
    ['Invoice Total'],
    ['الرقم الضريبي للبائع'],
    ['تاريخ الاستحقاق'],
    ['رقم السيارة'],
    ['Invoice Partner Display Name'],
    ['سعر التكلفة'],
    ['Exchange rate'],
    ['خصم وإضافة'],
    ['خصم 1%'],
    ['ضريبة الجدول'],
    ['ض.ق.م 14%', 'vat'],
    ['Invoice lines/Quantity', 'qty'],
    ['Net after discount'],
    ['Invoice Amt'],
    ['Invoice user'],
  ])('what may mean another thing is left to the owner: %s', (headers, ...fields) => {
    expect(Object.keys(autoDetectUploadFields(headers.split(',')))).toEqual(fields);
  });
});

test.each([
  ['2026-12-02', '2026-12-02T00:00:00Z'],
  ['٢/١٢/٢٠٢٦', '2026-12-02T00:00:00Z'],
  ['02.12.2026 14:30', '2026-12-02T12:30:00Z'],
  ['2026-07-02 14:30:05', '2026-07-02T11:30:05Z'],
  ['2026-12-02T10:00:00+03:00', '2026-12-02T07:00:00Z'],
  ['46358', '2026-12-02T00:00:00Z'],
  ['46358.5', '2026-12-02T10:00:00Z'],
  ['31/02/2026', null],
  ['12/31/2026', '2026-12-31T00:00:00Z'],
  ['2026-12-01 00:00:00', '2026-12-01T00:00:00Z'],
  ['ديسمبر', null],
  ['2-Dec-26', '2026-12-02T00:00:00Z'],
  ['٢ ديسمبر ٢٠٢٦', '2026-12-02T00:00:00Z'],
  ['Dec 2, 2026', '2026-12-02T00:00:00Z'],
  ['2/12/2026 02:30 PM', '2026-12-02T12:30:00Z'],
  ['2/12/26', null],
  ['1448/06/22', null],
  ['22-06-1448', null],
])('the date %s reads as %s', (cell, date) => expect(dateReader([])(cell)).toBe(date));

test.each([
  ['the day first', ['13/12/2026', '2/12/2026'], ['2026-12-13', '2026-12-02']],
  ['the month first', ['12/13/2026', '12/2/2026', '5/5/2026'], ['2026-12-13', '2026-12-02', '2026-05-05']],
  ['both', ['12/13/2026', '13/12/2026', '2/12/2026'], ['2026-12-13', '2026-12-13', undefined]],
  ['the month first, if they are of the last days', ['2/3/2026', '2/9/2026'], ['2026-02-03', '2026-02-09']],
  ['the day first, if they are of the last days', ['3/2/2026', '9/2/2026'], ['2026-02-03', '2026-02-09']],
  ['one day of several months, or days of one', ['3/8/2025', '3/9/2025'], [undefined, undefined]],
  ['days of one month, or one of several', ['8/3/2025', '9/3/2025'], ['2025-03-08', '2025-03-09']],
])('the dates of a column tell its order: %s', (_, column, days) => {
  const read = dateReader(column, false, Date.parse('2026-02-20T10:00:00Z'));
  expect(column.map((cell) => read(cell)?.slice(0, 10))).toEqual(days);
});

test('an invoice of today is not of the future, whatever the hour', () => {
  const now = Date.parse('2026-12-02T22:30:00Z');
  const isLater = ['2026-12-03T00:00:00Z', '2026-12-02T22:31:00Z', '2026-12-04T00:00:00Z'].map((date) =>
    isInFuture(date, now),
  );
  expect(isLater).toEqual([false, true, true]);
});

test.each([
  ['14', 14],
  ['14%', 14],
  ['١٤٪', 14],
  ['معفى', 0],
  ['خاضع', null],
  ['0', 0],
  ['14,5', null],
  ['0.14', null],
  ['-14', null],
])('the tax %s reads as %s', (cell, rate) => expect(taxRateIn(cell)).toBe(rate));

test.each([
  ['٦٢٫٥', 62.5],
  ['1.9989999999999998E1', 19.989999999999998],
  ['1,234.50', 1234.5],
  ['1,234', null],
  ['1,234,000', 1234000],
  ['١٬٢٣٤٫٥', 1234.5],
  ['1250.5 ج.م', 1250.5],
  ['EGP 1,250.00', 1250],
  ['$1,250.00', null],
  ['', null],
  ['1e999', null],
])('the figure %s reads as %s', (cell, figure) => expect(figureIn(cell)).toBe(figure));

test('a cell of blanks without end holds nobody up', () => {
  expect(figureIn(`1${' '.repeat(20_000)}x`)).toBeNull();
});

const HEAD = 'Invoice No,Date,Customer,Tax ID,SKU,Item,Qty,Price,VAT,Discount,Currency\n';

test('a long export of a till that numbers no lines holds nobody up, and its fault is told', async () => {
  const reading = vi.spyOn(RegExp.prototype, 'exec');
  const readingsOf = async (rows: number) => {
    reading.mockClear();
    const lines = Array.from({ length: rows }, (_, index) => `2,${10 + (index % 90)},زيت,`);
    const { invoices } = await upload(`Qty,Price,Item,Receipt No\n${lines.join('\n')}`);
    expect(invoices).toMatchObject([{ row_problems: { 0: { code: 'INVOICE_NO_MISSING' } } }]);
    return reading.mock.calls.length;
  };
  const [short, long] = [await readingsOf(40), await readingsOf(80)];
  reading.mockRestore();
  // No cell is read anew for each row below it.
  expect(long).toBeLessThan(short * 2.1);
});

test('rows become invoices with the amounts that they show, and the same file says so the second time', async () => {
  const file = `${HEAD.trim()}
    A-1,2026-12-02,Al Reem Foods,100200300,SUN-OIL-1L,Sun oil,24,62.50,14,,EGP
    A-1,,,,RICE,Rice,10,180.00,14,100,
    A-2,3/12/2026,منى,29001011234567,SUN-OIL-1L,Sun oil,6,62.5,0,,`.replaceAll('\n    ', '\n');
  const { summary, invoices } = await upload(file, {}, {}, CODES);
  expect(summary).toMatchObject({ invoices: 2, rows: 3, ready: 1, needs_item_map: 1, blocked: 0 });
  expect(invoices).toMatchObject([
    { number: 'A-1', rows: [2, 3], total: 3648, status: 'needs_item_map' },
    { number: 'A-2', rows: [4], total: 375, status: 'ready', problems: [] },
  ]);
  expect(queued()).toMatchObject([
    { internal_id: 'A-1', status: 'review', pending_item_code: 'RICE', document: { totalAmount: 3648 } },
    {
      document: {
        dateTimeIssued: '2026-12-03T00:00:00Z',
        receiver: { type: 'P', id: '29001011234567' },
        invoiceLines: [{ itemCode: 'EG-123456789-1001', unitType: 'LTR' }],
      },
    },
  ]);

  const again = await upload(file);
  expect(again.invoices.map(({ status }) => status)).toEqual(['already_exists', 'already_exists']);
  const other = await upload(file.replace('62.50', '63'));
  expect(other.invoices.map(({ status }) => status)).toEqual(['changed', 'already_exists']);
  // Left out, with what to do about it.
  expect(other.summary).toMatchObject({ ready: 0, blocked: 1 });
  expect(other.invoices[0]!.row_problems).toEqual([
    { row: 2, code: 'NUMBER_OF_ANOTHER_INVOICE', column: 'Invoice No' },
  ]);
  expect(queued()).toHaveLength(2);
});

const rowFor = (price: number) => `${HEAD}A-1,2026-12-02,منى,,SUN-OIL-1L,Sun oil,1,${price},14,,EGP`;

test('a cancelled invoice is offered to be copied as its file has it now, also where that is back at the first', async () => {
  await upload(rowFor(100));
  await ensureLocalAdapterForAccount(ACCOUNT).updateAll((item) => ({ ...item, status: 'cancelled' }));
  const offered = async (price: number) => {
    await upload(rowFor(price));
    return queued()[0]?.source_change?.total;
  };
  expect([await offered(200), await offered(100)]).toEqual([228, undefined]);
});

test('a file that goes back to what it said first says so, where its owner has corrected the invoice meanwhile', async () => {
  const statusOf = async (price: number) => (await upload(rowFor(price))).invoices[0]?.status;
  await statusOf(100);
  expect([await statusOf(120), await statusOf(100)]).toEqual(['changed', 'already_exists']);
  await statusOf(120);
  const edit = (item: LocalQueueItem) => ({ ...item, document: { ...item.document, totalAmount: 136.8 } });
  await ensureLocalAdapterForAccount(ACCOUNT).updateAll(edit);
  expect([await statusOf(100), await statusOf(100)]).toEqual(['changed', 'already_exists']);
});

test('an invoice that its owner rejected comes in again once he has corrected his file, and not before', async () => {
  const file = `${HEAD}A-1,2026-12-02,منى,,SUN-OIL-1L,Sun oil,1,100,14,,EGP`;
  await upload(file);
  await ensureLocalAdapterForAccount(ACCOUNT).reject(queued()[0]!.id);
  expect((await upload(file)).invoices).toMatchObject([{ status: 'already_exists' }]);
  const corrected = file.replace(',100,', ',120,');
  for (const status of ['needs_item_map', 'already_exists'])
    expect((await upload(corrected)).invoices).toMatchObject([{ status, total: 136.8 }]);
  // And only he approves it, whatever he allows his files.
  expect(queued()).toMatchObject([{ status: 'rejected' }, { status: 'review', recalled: true }]);
});

test('no sale comes in as another kind of document, too, unless its owner has undone it as what it was', async () => {
  const row = (number: string, taxId: string) =>
    `${number},2026-12-02,منى,${taxId},SUN-OIL-1L,Sun oil,1,100,14,,EGP\n`;
  await upload(`${HEAD}${row('A-1', '')}${row('A-2', '')}`);
  const statuses = async (file: string, doc_kind: string) =>
    (await upload(`${HEAD}${file}`, {}, { doc_kind })).invoices.map(({ status }) => status);
  expect(await statuses(`${row('A-1', '')}${row('A-2', '')}`, 'auto')).toEqual([
    'already_exists',
    'already_exists',
  ]);
  const queue = ensureLocalAdapterForAccount(ACCOUNT);
  await queue.reject(queued()[0]!.id);
  await queue.updateAll((item) => (item.internal_id === 'A-2' ? { ...item, status: 'cancelled' } : null));
  expect(await statuses(`${row('A-1', '')}${row('A-2', '')}`, 'auto')).toEqual([
    'needs_item_map',
    'needs_item_map',
  ]);
  // He has asked for the buyer's tax number since.
  expect(await statuses(row('A-1', '100200300'), 'auto')).toEqual(['changed']);
  expect(queued().map(({ doc_kind, status }) => `${doc_kind} ${status}`)).toEqual([
    'invoice rejected',
    'invoice cancelled',
    'receipt review',
    'receipt review',
  ]);
});

test('who numbers his receipts and his invoices each from 1 gets both in, also for one price', async () => {
  const row = (taxId: string, item: string) => `1,2026-12-02,منى,${taxId},,${item},1,100,14,,EGP\n`;
  for (const file of [row('', 'زيت'), row('100200300', 'سكر')])
    expect((await upload(`${HEAD}${file}`, {}, { doc_kind: 'auto' })).invoices).toMatchObject([
      { status: 'needs_item_map' },
    ]);
});

test('a buyer has the address of his column, and another one makes no other invoice', async () => {
  const sheet = (address: string) =>
    `Invoice No,Date,Customer,Tax ID,Address,Item,Price,VAT\nA-1,2026-12-02,دلتا,100200300,${address},زيت,100,14`;
  await upload(sheet('سموحة - الإسكندرية'));
  expect(queued()).toMatchObject([{ document: { receiver: { address: { street: 'سموحة - الإسكندرية' } } } }]);
  expect((await upload(sheet('طنطا'))).invoices).toMatchObject([{ status: 'already_exists' }]);
});

test('a sheet with a title above it and the tax in pounds gives what it shows, by its own row numbers', async () => {
  const { summary, invoices } = await upload(`شركة النيل للأغذية,,,,,,
,,,,,,
رقم الفاتورة,التاريخ,العميل,الصنف,الكمية,السعر,الضريبة
1001,2/12/2026,الريم,زيت,24,62.50,210
1001,2/12/2026,الريم,كتب,1,100,0

1002,3/12/2026,منى,زيت,6,62.5,52.5
1003,3/12/2026,منى,زيت,1,100,20`);
  expect(summary).toMatchObject({ rows: 4, blocked: 1 });
  expect(invoices).toMatchObject([
    { number: '1001', rows: [4, 5], total: 1810 },
    { number: '1002', rows: [7], total: 427.5 },
    { row_problems: [{ row: 8, code: 'VAT_RATE_INVALID', column: 'الضريبة' }] },
  ]);
});

test('each fault of a workbook is told by its row and column, and what is sound comes to what the sheet shows', async () => {
  const file = readFileSync('tests/fixtures/spreadsheets/openpyxl-faults.xlsx');
  const body = await preview(file, 'sales.xlsx');
  expect(body).toMatchObject({
    sheet: 'المبيعات',
    sample_rows: [{ cells: { 1: '2026-12-02', 7: '14%' } }, {}, {}, {}, {}],
  });
  const reply = await localUploadCommit(
    { upload_id: body.upload_id, mapping: body.mapping },
    ACCOUNT,
    {},
    SETTINGS,
  );
  if (!reply.ok) throw new Error(reply.error);
  const told = reply.body.invoices.map(({ number, total, status, row_problems }) =>
    status === 'blocked'
      ? `${number}: ${row_problems.map(({ row, column, code }) => `${row} ${column} ${code}`)}`
      : `${number}: ${total}`,
  );
  expect(told).toEqual([
    '1001: 1810',
    '1002: 4 الكمية CELL_WITHOUT_RESULT',
    '1003: 5 سعر الوحدة BAD_PRICE',
    '1004: 6 سعر الوحدة BAD_PRICE',
    '1005: 7 الكمية BAD_QTY',
    '1006: 8 الضريبة VAT_RATE_INVALID',
    // Two rows whose number is one joined cell.
    '1007: 45.6',
    '1008: 12 الرقم الضريبي INVOICE_HEADER_MISMATCH',
    '1009: 13 الرقم الضريبي BUYER_TAX_ID_INVALID',
    '1010: 14 سعر الوحدة NON_POSITIVE_AMOUNT',
    '1011: 15 التاريخ DATE_IN_FUTURE',
    '1012: 393.75',
  ]);
  expect(queued()).toMatchObject([
    { problems: ['ITEM_CODE_UNMAPPED'], document: { dateTimeIssued: '2026-12-02T00:00:00Z' } },
    {},
    {},
  ]);
});

test('sheets of one kind are read together, and an invoice that stands on two of them counts once', async () => {
  const file = readFileSync('tests/fixtures/spreadsheets/openpyxl-months.xlsx');
  const body = await preview(file, 'sales.xlsx');
  expect(body).toMatchObject({ sheet: 'يناير، فبراير، الكل', left_out: ['ملخص', 'مشتريات'] });
  const { upload_id, mapping } = body;
  const reply = await localUploadCommit({ upload_id, mapping }, ACCOUNT, {}, SETTINGS);
  expect(reply).toMatchObject({
    body: {
      invoices: [
        { number: '1', sheet: 'يناير', rows: [3, 4], total: 171, row_problems: [] },
        { number: '2', row_problems: [{ sheet: 'الكل', row: 4, code: 'INVOICE_DIFFERS_ON_SHEETS' }] },
        { number: '3', sheet: 'فبراير', rows: [2], total: 114, row_problems: [] },
      ],
    },
  });
});

test.each(['السعر', 'السعر شامل الضريبة'])('a month with remarks is no other kind of sheet: %s', (price) => {
  const month = (name: string, ...more: string[]) => {
    const headers = ['رقم الفاتورة', 'التاريخ', 'العميل', 'الصنف', price, 'نسبة الضريبة', ...more];
    const cells = ['1', '2026-12-02', 'منى', 'زيت', '114', '14', ...more];
    return { name, rows: [headers, cells].map((row, index) => ({ row: index + 1, cells: row })) };
  };
  expect(joinSheets([month('يناير'), month('فبراير', 'ملاحظات')], 'sales.xlsx')).toMatchObject({
    read: ['يناير', 'فبراير'],
  });
});

test.each([
  ['sales.csv', 'تقرير مردودات المبيعات'],
  ['مشتريات 2026.csv', 'شركة النيل'],
])('a file of returns or purchases is none of sales: %s, %s', async (file_name, title) => {
  const text = `${title}\nرقم الفاتورة,التاريخ,العميل,الصنف,السعر,الضريبة\n1,2/12/2026,منى,زيت,100,14`;
  const file_b64 = Buffer.from(text).toString('base64');
  expect(await localUploadPreview({ file_name, file_b64 })).toEqual({ ok: false, error: 'NO_SALES_IN_FILE' });
  expect(await localUploadPreview({ file_name: 'مبيعات ومشتريات.csv', file_b64 })).toMatchObject({
    ok: title === 'شركة النيل',
  });
});

test('headers may take two rows', async () => {
  const { columns, mapping } = await preview(`شركة النيل,,,,,,
رقم الفاتورة,التاريخ,العميل,الصنف,السعر,,الضريبة
,,,,قبل الضريبة,بعد الضريبة,
1,2/12/2026,منى,زيت,100,114,14`);
  expect(mapping.fields).toMatchObject({
    item_name: 'الصنف',
    unit_price: 'السعر قبل الضريبة',
    vat: 'الضريبة',
  });
  expect(columns[5]).toMatchObject({ header: 'السعر بعد الضريبة', sample: ['114'] });
});

test.each([
  ['Price', 'Discount %', 3, 100, '10', 307.8],
  ['Amount', 'Discount', 3, 100, '10', 102.6],
  ['السعر بعد الضريبة', 'خصم', 3, 100, '15%', 255],
  ['Total price incl. VAT', 'خصم', 3, 100, '', 100],
  ['سعر الوحدة', 'خصم الوحدة', 3, 100, '10', 307.8],
  ['سعر الوحدة', 'نسبة الخصم', 3, 100, '0.1', 307.8],
  ['سعر الوحدة', 'قيمة الخصم', 3, 100, '0.1', 341.89],
  ['سعر الوحدة', 'خصم', 3, 100, '0.1', 'DISCOUNT_UNCLEAR'],
  ['السعر بعد الخصم', 'خصم', 3, 90, '10', 307.8],
  ['Taxable Value', 'Discount', 3, 270, '30', 307.8],
  ['Price (USD)', 'خصم', 3, 100, '', 'CURRENCY_NOT_EGP'],
  ['السعر بالدولار', 'خصم', 3, 100, '', 'CURRENCY_NOT_EGP'],
  ['السعر (ج.م)', 'خصم', 3, 100, '', 342],
])('amounts are what their headers say: %s, %s', async (price, discount, qty, amount, off, total) => {
  const file = `Invoice No,Date,Customer,Item,Qty,${price},${discount},VAT
A,2/12/2026,منى,زيت,${qty},${amount},${off},14`;
  const { invoices } = await upload(file, {
    fields: { ...(await preview(file)).mapping.fields, unit_price: price },
  });
  const isHeld = typeof total === 'string';
  expect(invoices).toMatchObject([
    isHeld ? { row_problems: [{ code: total }] } : { total, status: 'needs_item_map' },
  ]);
});

const DIFFERS = 'TOTALS_DO_NOT_ADD_UP';
const UNCLEAR = 'PRICE_TAX_UNCLEAR';
test.each([
  ['the total of each line', 'Price,VAT,Total', '100,14,114', '50,14,57', 171],
  ['the total of the invoice in each row', 'Price,VAT,Invoice Total', '100,14,171', '50,14,171', 171],
  ['the total of the invoice in one row', 'السعر,الضريبة,إجمالي الفاتورة', '1000,14,"1,197"', '50,14,', 1197],
  ['a total with the rate in its name', 'Price,VAT,الإجمالي شامل ضريبة 14%', '114,14,114', '57,14,57', 171],
  ['a total before tax', 'السعر,الإجمالي,الضريبة,الصافي', '100,100,14,114', '50,50,14,57', 171],
  ['prices with their tax', 'السعر,الضريبة,الإجمالي', '114,14,114', '57,14,57', 171],
  ['prices with their tax in pounds', 'السعر,قيمة الضريبة', '114,14', '57,7', 171],
  [
    'prices with their tax beside net and tax',
    'Price,VAT,Net,VAT amount',
    '114,14,100,14',
    '57,14,50,7',
    171,
  ],
  ['a delivery that no row holds', 'Price,VAT,Delivery,Total', '100,14,50,164', '50,14,,57', DIFFERS],
  ['a delivery that no total holds', 'Price,VAT,خدمة التوصيل', '100,14,50', '50,14,', 'CHARGE_LEFT_OUT'],
  ['a delivery that the total leaves out', 'Price,VAT,الشحن,Total', '100,14,50,114', '50,14,,57', 171],
  ['a discount that no row holds', 'Price,VAT,Invoice total', '100,14,161', '50,14,161', DIFFERS],
  ['another tax', 'Price,VAT,إجمالي الضريبة', '100,14,5', '50,14,2.5', DIFFERS],
  ['amounts that may hold the tax', 'Price,VAT,Amount', '100,14,100', '50,14,50', UNCLEAR],
  ['amounts with the tax', 'Price,VAT,Amount', '100,14,114', '50,14,57', 171],
  ['a subtotal with its tax', 'Price,VAT,Subtotal,Total', '114,14,114,171', '57,14,57,', 171],
  [
    'sums in each order',
    'Price,Gross,Discount,Net,VAT,Total',
    '100,100,10,90,14,102.6',
    '50,50,,50,14,57',
    159.6,
  ],
  ['a tax that the buyer keeps back', 'Price,VAT,خصم 1%,الصافي', '100,14,1,113', '50,14,0.5,56.5', 171],
  ['a total never worked out', 'Price,VAT,Total', '100,14,=E2*1.14', '50,14,57', 'CELL_WITHOUT_RESULT'],
  ['a total in other money', 'Price,VAT,Total ($)', '100,14,114', '50,14,57', 'CURRENCY_NOT_EGP'],
  ['an unknown name for either amount', 'Price,VAT,الحساب', '114,14,114', '57,14,57', UNCLEAR],
  ['an unknown name for what is paid', 'Price,VAT,الحساب', '100,14,114', '50,14,57', 171],
  ['prices with their tax, by their net', 'Price,VAT,قبل الضريبة', '114,14,100', '57,14,50', 171],
  ['a tax in the total or not', 'Price,VAT,Total', '100,14,100', '50,14,50', UNCLEAR],
  ['more to pay than was read', 'Price,VAT,المطلوب سداده', '100,14,1140', '50,14,57', DIFFERS],
  ['a day to pay', 'Price,VAT,Due date', '100,14,2027-01-20', '50,14,2027-01-20', 171],
  ['a total after the tax withheld', 'Price,VAT,Total after WHT', '100,14,113', '50,14,56.5', 171],
  ['less to pay after a deposit', 'Price,VAT,Deposit,Total due', '100,14,100,14', '50,14,,57', 171],
  ['a stock and a balance', 'Price,VAT,Stock,الرصيد', '100,14,40,1114', '50,14,7,1171', 171],
  ['a second discount', 'Price,VAT,Discount,خصم إضافي', '100,14,10,5', '50,14,,', 'DISCOUNT_LEFT_OUT'],
  ['the same discount in percent', 'Price,VAT,Discount,Discount %', '100,14,10,10', '50,14,,', 159.6],
  ['a rate of exchange', 'Price,VAT,سعر الصرف', '100,14,48.5', '50,14,1', 'CURRENCY_NOT_EGP'],
  ['pounds for pounds', 'Price,VAT,سعر الصرف', '100,14,1', '50,14,1', 171],
  [
    'totals of something else',
    'Price,VAT,Total cost,Total paid,إجمالي الكمية',
    '100,14,1,2,3',
    '50,14,,,',
    171,
  ],
])("the file's own totals decide: %s", async (_, headers, first, second, outcome) => {
  const { invoices } = await upload(`Invoice No,Date,Customer,Item,${headers}
A,2/12/2026,منى,زيت,${first}
A,2/12/2026,منى,أرز,${second}`);
  const isHeld = typeof outcome === 'string';
  expect(invoices).toMatchObject([
    isHeld ? { row_problems: [{ row: 2, code: outcome }] } : { total: outcome, row_problems: [] },
  ]);
});

test.each([
  ['a total for each', 'إجمالي الفاتورة', 'زيت,228', 'أرز,57', 'زيت,228', 'NUMBER_REPEATS'],
  ['another till', 'Till', 'زيت,A', 'أرز,A', 'سكر,B', 'NUMBER_REPEATS'],
  ['nothing but a new count', 'Time', 'زيت,10:05', 'أرز,10:07', 'سكر,18:30', 'NUMBER_REPEATS'],
  ['one total for both', 'Total', 'زيت,456', 'أرز,228', 'سكر,456', undefined],
  ['a list by item', 'Total', 'زيت,228', 'زيت,228', 'أرز,228', undefined],
])('a number that comes again, with %s', async (_, header, first, other, again, code) => {
  const { invoices } = await upload(`Invoice No,Date,Price,Qty,VAT,Item,${header}
1,2/12/2026,100,2,14,${first}
2,2/12/2026,100,2,14,${other}
1,2/12/2026,100,2,14,${again}`);
  expect(invoices[0]!.row_problems.map((problem) => problem.code)).toEqual(code ? [code] : []);
});

test.each([
  ['171', 'needs_item_map'],
  ['114', 'blocked'],
  ['', 'blocked'],
])(
  'rows without a number are of the invoice above only where its total says so: %s',
  async (total, status) => {
    const { invoices } = await upload(`Invoice No,Date,Customer,Item,Price,VAT,Total
A,2/12/2026,منى,زيت,100,14,${total}
,,,أرز,50,14,`);
    expect(invoices).toMatchObject([{ rows: [2, 3], status }]);
  },
);

test('both amounts of an invoice are told, and the owner can say what its prices hold', async () => {
  const file = `Invoice No,Date,Customer,Item,Price,Total
A,2/12/2026,منى,زيت,114,114
B,2/12/2026,منى,زيت,114,164
B,2/12/2026,منى,أرز,100,164`;
  const outcomes = async (change: Partial<UploadMapping>) => {
    const { invoices } = await upload(file, { vat_default: true, ...change });
    return invoices.map(({ total, row_problems: [problem] }) => problem ?? total);
  };
  const differs = { row: 3, column: 'Total', code: DIFFERS, in_file: 164 };
  expect(await outcomes({})).toEqual([
    { row: 2, column: 'Total', code: UNCLEAR },
    { ...differs, read: 243.96 },
  ]);
  expect(await outcomes({ price_tax: 'with' })).toEqual([114, { ...differs, read: 214 }]);
});

test.each([
  ['"1,200"', '"12,500"', 17_100_000],
  ['3', '"2,500 ج.م"', 8550],
  ['"1,200"', '12.50', 17_100],
  ['3', '"12,50"', null],
])('commas mean what they can only mean in the whole file: %s pieces for %s', async (qty, price, total) => {
  const { invoices } = await upload(`Invoice No,Date,Customer,Tax ID,Item,Qty,Price,VAT
A,2/12/2026,الريم,100200300,زيت,${qty},${price},14
B,2/12/2026,الريم,100200300,"1,234",1,"2,500",14`);
  if (total === null) expect(invoices.map(({ status }) => status)).toEqual(['blocked', 'blocked']);
  else expect(invoices).toMatchObject([{ total, status: 'needs_item_map' }, { total: 2850 }]);
});

test('of two columns with one name the owner chooses', async () => {
  const file = `Invoice No,Date,Customer,Item,Price,VAT,Price
A,2/12/2026,منى,زيت,10,14,99`;
  const { mapping, columns } = await preview(file);
  expect(mapping.fields.unit_price).toBeUndefined();
  const [first] = columns.filter(({ header }) => header.startsWith('Price'));
  const { invoices } = await upload(file, { fields: { ...mapping.fields, unit_price: first?.header } });
  expect(invoices).toMatchObject([{ total: 11.4 }]);
});

const CALLED_OFF = 'called_off';
const HELD = 'ROW_IS_NO_SALE';
test.each([
  ['الحالة', 'مدفوعة', null],
  ['الحالة', 'تم الإلغاء', CALLED_OFF],
  ['Status', 'Cancelled by customer', CALLED_OFF],
  ['Status', 'not cancelled', null],
  ['ملاحظات', 'ملغاة', CALLED_OFF],
  ['ملاحظات', 'بدل الفاتورة الملغاة 7', null],
  ['ملاحظات', 'ملغاة - خطأ في الاسم', HELD],
  ['ملاحظات', 'تسليم الغردقة، الغربية', null],
  ['Notes', 'VOID 5/12', HELD],
  ['Notes', 'non refundable', null],
  ['نوع المستند', 'آجل', null],
  ['Cancelled at', '2026-12-03', CALLED_OFF],
  ['Cancelled', 'No', null],
  ['نوع الحركة', 'مردودات مبيعات', HELD],
  ['نوع الفاتورة', 'بيع آجل', null],
  ['Type', 'Credit Memo', HELD],
  ['Type', 'Credit sale', null],
  ['Type', 'Payment', HELD],
  ['Payment status', 'partially_refunded', HELD],
  ['Payment status', 'Payment pending', null],
  ['كمية المرتجع', '1', HELD],
  ['كمية المرتجع', '0', null],
  ['حالة', 'Draft', HELD],
  ['Active', 'N', HELD],
  ['رقم الفاتورة الأصلية', '7', HELD],
  ['طبيعة الحركة', 'م. مبيعات', HELD],
  ['رقم عرض السعر', '77', null],
  ['نوع الوحدة', 'ملغ', null],
  ['Invoice currency', 'EGP', null],
  ['Invoice currency', 'USD', 'CURRENCY_NOT_EGP'],
])('what its own system says of an invoice: %s %s', async (header, state, outcome) => {
  const { invoices, summary } = await upload(`Invoice No,Date,Customer,Item,Price,VAT,${header}
A,2/12/2026,منى,زيت,10,14,${state}
B,2/12/2026,منى,زيت,10,14,`);
  const told = { status: 'needs_item_map', row_problems: [] as unknown[] };
  if (outcome === CALLED_OFF) told.status = CALLED_OFF;
  else if (outcome)
    Object.assign(told, { status: 'blocked', row_problems: [{ row: 2, column: header, code: outcome }] });
  expect(invoices).toMatchObject([told, { status: 'needs_item_map' }]);
  expect(summary.called_off).toBe(outcome === CALLED_OFF ? 1 : 0);
  expect(queued()).toHaveLength(outcome ? 1 : 2);
});

test.each([
  ['a code that few documents have', ['S', 'S', 'CRN', 'S']],
  ['credit beside invoices', ['Invoice', 'Invoice', 'Credit', 'Invoice']],
  ['another word where most say a sale', ['بيع', 'بيع آجل', 'ارتجاع', 'بيع']],
])('%s is that of no sale', async (_, kinds) => {
  const rows = kinds.map((kind, row) => `${row},2/12/2026,منى,زيت,10,14,${kind}`);
  const { invoices } = await upload(['Invoice No,Date,Customer,Item,Price,VAT,Doc Type', ...rows].join('\n'));
  expect(invoices.map(({ row_problems }) => row_problems.map(({ code }) => code))).toEqual([
    [],
    [],
    [HELD],
    [],
  ]);
});

test('what stands in the place of the buyer or the number may call an invoice off', async () => {
  const { invoices } = await upload(`Invoice No,Date,Customer,Item,Price,VAT
A,2/12/2026,ملغاة,زيت,10,14
B,2/12/2026,VOID 5/12,زيت,10,14
C مرتجع,2/12/2026,منى,زيت,10,14
D,2/12/2026,الغذائية المتحدة,زجاجات مرتجعة,10,14`);
  expect(invoices).toMatchObject([
    { status: CALLED_OFF },
    { row_problems: [{ code: HELD, text: 'VOID 5/12' }] },
    { row_problems: [{ code: HELD }] },
    { status: 'needs_item_map' },
  ]);
});

test.each([
  ['Customer TRN', ['123456782', '987654326', '123456782'], true],
  ['ر.ض', ['123-456-782', '', '١٢٣٤٥٦٧٨٢'], true],
  ['البطاقة', ['29001011234567', '987654326', ''], true],
  ['Ref', ['123456782', '987654326', '123456782'], false],
  ['Mobile', ['100123456', '111234567', '100123456'], false],
  ['Our number', ['123456782', '123456782', '123456782'], false],
  ['Voucher', ['300100201', '300100202', ''], false],
  ['Weight', ['123456782', '987654326', '555666777'], false],
])("the buyers' numbers are known by their digits: %s", async (header, numbers, isFound) => {
  const rows = numbers.map(
    (number, row) => `${row},2/12/2026,${['النور', 'الأمل', 'النور'][row]},زيت,1,14,${number}`,
  );
  const { mapping } = await preview(
    [`Invoice No,Date,Customer,Item,Price,VAT,${header}`, ...rows].join('\n'),
  );
  expect(mapping.fields.buyer_tax_id).toBe(isFound ? header : undefined);
});

const NOT_THERE = null;
test.each([
  ['pieces by a product', 'Price,Boxes,Worth', '100,3,300', '50,2,100', { qty: 'Boxes' }],
  ['pieces by a product with tax', 'سعر الكيلو,وزن,جملة', '180,2.35,482.22', '400,1.5,684', { qty: 'وزن' }],
  ['what only the owner knows', 'Price,Boxes', '100,3', '50,2', { qty: NOT_THERE }],
  ['one piece a line', 'Price,Week,Total', '100,49,114', '50,50,57', { qty: undefined }],
  ['two counts', 'Price,Qty ordered,Qty sent', '100,3,2', '50,2,2', { qty: NOT_THERE }],
  [
    'names by their numbers',
    'Price,Party A,TRN',
    '1,النور,123456782',
    '1,الأمل,987654326',
    { buyer_name: 'Party A' },
  ],
  ['a tenant or a friend', 'Price,Tenant,Friend', '1,النور,هاني', '1,الأمل,منى', { buyer_name: NOT_THERE }],
  ['a cashier', 'Price,Cashier', '1,هاني', '1,منى', { buyer_name: undefined }],
])(
  'what no header names is told by its cells, or asked for: %s',
  async (_, headers, first, second, found) => {
    const { mapping, fields } = await preview(`Invoice No,Date,Item,VAT,${headers}
A,2/12/2026,زيت,14,${first}
B,2/12/2026,أرز,14,${second}`);
    for (const [field, header] of Object.entries(found)) {
      expect(mapping.fields[field]).toBe(header ?? undefined);
      expect(fields[field]).toMatchObject({ required: header === NOT_THERE });
    }
  },
);

test('a file may lack what its owner is asked for', async () => {
  const file = 'Invoice No,Date,Customer,Item,VAT,Price,Rating\nA,2/12/2026,منى,زيت,14,100,5';
  const { mapping, fields } = await preview(file);
  expect(fields.qty).toEqual({ required: true, may_lack: true });
  const { invoices } = await upload(file, { fields: { ...mapping.fields, qty: NOT_IN_FILE } });
  expect(invoices).toMatchObject([{ total: 114 }]);
});

test('persons may have a column of their own for their numbers', async () => {
  await upload(`Invoice No,Date,Customer,Tax ID,National ID,Item,Price,VAT
1,2/12/2026,النور,123456782,,زيت,10,14
2,2/12/2026,منى,,29001011234567,زيت,10,14`);
  expect(queued().map(({ document }) => fieldsOf(document).receiver)).toMatchObject([
    { type: 'B', id: '123456782' },
    { type: 'P', id: '29001011234567' },
  ]);
});

test('a line above the rows of an invoice names its buyer', async () => {
  await upload(`العميل: الكل
Invoice No,Date,Item,Price,VAT
1,2/12/2026,زيت,10,14
العميل: شركة النور,,الرقم الضريبي: 123456782
2,2/12/2026,زيت,10,14
العميل,الأمل
3,2/12/2026,زيت,10,14`);
  expect(queued().map(({ document }) => fieldsOf(document).receiver)).toMatchObject([
    { type: 'P', name: 'عميل' },
    { type: 'B', name: 'شركة النور', id: '123456782' },
    { type: 'P', name: 'الأمل' },
  ]);
});

const spreadsheet = (name: string) => readFileSync(`tests/fixtures/spreadsheets/${name}`);

test('an invoice has the number that its cell shows, and is known by the one that it stores', async () => {
  const workbook = () => upload(spreadsheet('openpyxl-numbers.xlsx'), {}, {}, {}, 'sales.xlsx');
  // As an earlier version took it, and as another program exports it.
  await upload('رقم الفاتورة,التاريخ,العميل,الصنف,الكمية,السعر,الضريبة\n1041.0,5/12/2026,منى,زيت,2,100,14');
  expect((await workbook()).invoices).toMatchObject([
    { number: 'INV-01041', status: 'already_exists' },
    { number: 'INV-01042', status: 'needs_item_map' },
  ]);
  expect(queued().map(({ internal_id }) => internal_id)).toEqual(['1041', 'INV-01042']);
});

test('line breaks and tabs within a cell make no other item, nor another invoice of one taken in before', async () => {
  const cell = 'زيت\nذرة';
  const sheet = `Invoice No,Date,Customer,Item,Price,VAT
A-1,5/12/2026,منى,"${cell}",100,14
A-1,5/12/2026,منى,زيت ذرة,50,14`;
  // As an earlier version linked it.
  const linked: ItemMap = { [cell]: { external_code: cell, egs_code: 'EG-123456789-1' } };
  expect((await upload(sheet, {}, {}, linked)).invoices).toMatchObject([{ status: 'ready', total: 171 }]);
  const line = { description: 'زيت ذرة', itemCode: 'EG-123456789-1' };
  const [item] = queued();
  expect(item).toMatchObject({ document: { invoiceLines: [line, line] } });
  const lineOf = (name: string, price: number) => ({
    ...{ description: name, externalCode: name, quantity: 1, price, discount: 0, vatRate: 14 },
  });
  const earlier = {
    ...{ number: 'A-1', date: '2026-12-05T00:00:00Z', buyerName: 'منى', buyerTaxId: '', country: 'EG' },
    lines: [lineOf(cell, 100), lineOf('زيت ذرة', 50)],
  };
  expect(item!.content_hash).toBe(await contentHashOf(earlier));
});

test('a number in other digits is the same number', async () => {
  const sheet = (number: string) =>
    `Invoice No,Date,Customer,Item,Price,VAT\n${number},5/12/2026,منى,زيت,100,14`;
  await upload(sheet('٢٠١'));
  expect((await upload(sheet('201'))).invoices).toMatchObject([{ status: 'already_exists' }]);
  const mixed = `${sheet('٢٠٢')}\n202,5/12/2026,منى,شاي,100,14`;
  expect((await upload(mixed)).invoices).toMatchObject([{ total: 228 }]);
  expect(queued().map(({ internal_id }) => internal_id)).toEqual(['٢٠١', '٢٠٢']);
});

test('who sells without VAT has none where the sheet says nothing of it, and each line names the exemption', async () => {
  const exempt = { tax_subtype: 'V004' };
  const entry = { egs_code: 'EG-123456789-1', tax_type: 'T1' };
  const map: ItemMap = {
    كشف: { ...entry, external_code: 'كشف', tax_subtype: 'V009' },
    دواء: { ...entry, external_code: 'دواء', tax_subtype: 'V003' },
  };
  const taxesOf = (number: string) => {
    const { document } = queued().find(({ internal_id }) => internal_id === number)!;
    const lines = fieldsOf(document).invoiceLines as { taxableItems: { subType: string; rate: number }[] }[];
    return lines.map(({ taxableItems }) => taxableItems.map(({ subType, rate }) => `${subType} ${rate}`));
  };
  const plain = 'Invoice No,Date,Customer,Item,Price\nA,5/12/2026,منى,كشف,500\nA,5/12/2026,منى,دواء,100';
  // As a mapping was saved while the page still asked for the rate.
  const { invoices } = await upload(plain, { vat_default: true }, exempt, map);
  expect(invoices).toMatchObject([{ status: 'ready', total: 600 }]);
  expect(taxesOf('A')).toEqual([['V004 0'], ['V003 0']]);

  const mixed = (number: string) =>
    [
      'Invoice No,Date,Customer,Item,Price,VAT',
      ...['0', '14'].map((rate) => `${number},5/12/2026,منى,دواء,100,${rate}`),
    ].join('\n');
  await upload(mixed('B'), {}, exempt, map);
  expect(taxesOf('B')).toEqual([['V003 0'], ['V009 14']]);
  await upload(mixed('C'), {}, {}, {});
  expect(taxesOf('C')).toEqual([[], ['V009 14']]);
});

test('days that a program may have taken for months are held, and never turned', async () => {
  const { invoices } = await upload(spreadsheet('openpyxl-american.xlsx'), {}, {}, {}, 'sales.xlsx');
  expect(invoices).toMatchObject([
    { row_problems: [{ row: 2, code: 'DATE_UNCLEAR' }] },
    { row_problems: [{ row: 3, code: 'DATE_UNCLEAR' }] },
    { day: '2026-12-13', row_problems: [] },
  ]);
});

test('an invoice is left out when all of it was called off, and held when only a line was', async () => {
  const { invoices } = await upload(`Invoice No,Date,Customer,Item,Price,VAT,Status
A,2/12/2026,منى,زيت,10,14,Void
A,,,أرز,10,14,
B,2/12/2026,منى,زيت,10,14,Void
B,2/12/2026,منى,أرز,10,14,Paid`);
  expect(invoices.map(({ status }) => status)).toEqual(['called_off', 'blocked']);
});

test('an inch sign swallows no rows', async () => {
  const { invoices } = await upload(`Invoice No,Date,Customer,Item,Qty,Price,VAT
A,2/12/2026,منى,Pipe 5",1,10,14
B,2/12/2026,منى,"3" pipe,1,10,14
C,2/12/2026,منى,"a, ""b""",1,10,14`);
  expect(invoices.map(({ number, total }) => [number, total])).toEqual([
    ['A', 11.4],
    ['B', 11.4],
    ['C', 11.4],
  ]);
});

test.each([
  ['VAT amount', 294],
  ['VAT', 319.2],
])('14 under %s', async (header, total) => {
  const { invoices } = await upload(`Invoice No,Date,Customer,Item,Price,${header}
A,2/12/2026,منى,زيت,280,14`);
  expect(invoices).toMatchObject([{ total }]);
});

test.each([
  ['a bare sum', ',,,,3,30,', true],
  ['a bare line of the same size', ',,,,1,30,14', false],
  ['a signature', ',,توقيع المحاسب,,,,', true],
  ['a sum of a customer', 'إجمالى منى,,,,3,30,', true],
  ['a sum with its figures', 'الاجمالى,,,,3,30,28', true],
  ['a sum below its item', ',,,,3,30,Total oil', true],
  ['a number written ahead', 'B,,,,,,', true],
  ['a sum of an invoice', 'A,2/12/2026,منى,إجمالي الفاتورة,,20,', true],
  ['works that are sold as a total', 'B,2/12/2026,منى,إجمالي أعمال الكهرباء,1,10,14', false],
])('what sells nothing is no line: %s', async (_, row, isAside) => {
  const { invoices } = await upload(`Invoice No,Date,Customer,Item,Qty,Price,VAT
A,2/12/2026,منى,زيت,1,10,14
A,,,أرز,2,20,14
${row}`);
  expect(invoices.flatMap(({ rows }) => rows)).toEqual(isAside ? [2, 3] : [2, 3, 4]);
  if (isAside) expect(invoices).toMatchObject([{ total: 57, status: 'needs_item_map' }]);
});

test.each([
  ['B,2/12/2026,,,S,I,0,10,14,,', 'BAD_QTY', 'Qty'],
  ['B,2/12/2026,,,S,I,1,"1,5",14,,', 'BAD_PRICE', 'Price'],
  ['B,2/12/2026,,,S,I,1,10,"14,5",,', 'VAT_RATE_INVALID', 'VAT'],
  ['B,2/12/2026,,,S,I,1,10,41,,', 'VAT_RATE_INVALID', 'VAT'],
  ['B,2/12/2026,,,S,I,1,10,14,11,', 'DISCOUNT_INVALID', 'Discount'],
  ['B,2/12/2026,,,S,I,1,10,14,,USD', 'CURRENCY_NOT_EGP', 'Currency'],
  ['B,soon,,,S,I,1,10,14,,', 'DATE_INVALID', 'Date'],
  ['B,2/12/2026,,2.900101E+13,S,I,1,10,14,,', 'BUYER_TAX_ID_INVALID', 'Tax ID'],
  ['B,2/12/2026,النور 123-456-782,,S,I,1,10,14,,', 'BUYER_TAX_ID_IN_NAME', 'Customer'],
])('%s keeps its whole invoice out: %s', async (row, code, column) => {
  const { summary, invoices } = await upload(`${HEAD}${row}
B,2/12/2026,,,S,I,1,10,14,,`);
  expect(summary.blocked).toBe(1);
  expect(invoices[0]?.row_problems).toMatchObject([{ code, column }]);
  expect(queued()).toEqual([]);
});

test('the kind of document follows the buyer where the owner wants it so, in whichever digits his number stands', async () => {
  await upload(
    `${HEAD}C-1,2/12/2026,X,١٠٠-٢٠٠-٣٠٠,S,I,1,10,14,,\nC-2,2/12/2026,Y,٢٩٠٠١٠١١٢٣٤٥٦٧,S,I,1,10,14,,`,
    {},
    { doc_kind: 'auto' },
  );
  expect(queued()).toMatchObject([
    { doc_kind: 'invoice', document: { receiver: { type: 'B', id: '100200300' } } },
    { doc_kind: 'receipt', document: { receiver: { type: 'P', id: '29001011234567' } } },
  ]);
});

test('an Arabic workbook of another program needs no help', async () => {
  const body = await preview(readFileSync('tests/fixtures/spreadsheets/libreoffice.xlsx'), 'sales.XLSX');
  expect(body.mapping_source).toBe('auto');
  const account = { ...ACCOUNT };
  const reply = await localUploadCommit(
    { upload_id: body.upload_id, mapping: body.mapping, save_mapping: true },
    account,
    {},
    SETTINGS,
  );
  expect(reply).toMatchObject({
    body: { invoices: [{ number: 'ف-1001', total: 1937.89 }, { total: 427.5 }] },
  });
  expect(queued()[0]?.document).toMatchObject({ dateTimeIssued: '2026-12-02T00:00:00Z' });
  // The owner's mapping is remembered for files of this shape.
  expect(
    (await preview(readFileSync('tests/fixtures/spreadsheets/openpyxl.xlsx'), 'b.xlsx')).mapping_source,
  ).toBe('saved');
});

test.each([
  [{}, 'FILE_REQUIRED'],
  [{ file_name: 'a.xlsx', file_b64: 'AAAA' }, 'FILE_INVALID'],
  [{ file_b64: 'Cg==' }, 'EMPTY_FILE'],
])('%j is refused with %s', async (params, error) => {
  expect(await localUploadPreview(params)).toEqual({ ok: false, error });
  const gone = await localUploadCommit({ upload_id: 'up-1' }, undefined, {}, SETTINGS);
  expect(gone).toEqual({ ok: false, error: 'UPLOAD_NOT_FOUND' });
});
