/*
 * Sends messages to the local-first handlers as a page would and then looks at what the queue, the
 * storage and the company's shared state hold. The platform and the company state are fakes, and
 * IndexedDB is an in-memory one, while queue, documents and keys run their real code. Each test
 * starts on a fresh device and a fresh company state. Calling install again within a test stands
 * for a second or wiped device, because the company state then stays as it was.
 */
import 'fake-indexeddb/auto';
import '../../tests/fakes/locks';
import { createHash } from 'node:crypto';
import { IDBFactory } from 'fake-indexeddb';
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeCompanyState } from '../../tests/fakes/company-state';
import { leaveQueue } from '../../tests/fakes/leave-queue';
import { type FakePlatform, fakePlatform } from '../../tests/fakes/platform';
import { KEY_ACCOUNT, KEY_TOKEN } from '../core/account/account-record';
import { neighbours } from '../core/neighbours';
import { documentProblems } from '../documents/checks/document-problems';
import { equationProblems } from '../documents/checks/equation-problems';
import { documentFromSpec } from '../documents/document-from-spec';
import { KEY_LOCAL_ITEM_MAP } from '../item-codes/item-map';
import { useDeviceQueue } from '../queue/chosen-queue';
import { KEY_LEFT_BEHIND, KEY_MODE } from '../queue/records';
import { qSync } from '../queue/sync';
import { canonicalOrder } from '../runner/checks/serialize';
import { toBase64 } from '../shared/bytes';
import { usePlatform } from '../shared/platform';
import { type Fields, fieldsOf, listOf } from '../shared/records';
import { KEY_SUBMITTED } from '../submissions/records';
import { ensureDeviceKey } from './company-key/device-key';
import { reevaluateLocalQueueWithItemMap } from './item-codes/reevaluate';
import { localFirstMessages } from './message-handlers';
import type { LocalQueueItem } from './queue/records';
import { ensureLocalAdapterForAccount, localAdapterOf, syncCustomerLocalRuntime } from './queue/runtime';

/**
 * As no seller, this account keeps its invoices on the device; tests that move it to the server
 * set is_seller. The company_id comes back in the notes on invoices left behind and in the pairing
 * code.
 */
const OWNER = {
  linked: true as const,
  email: 'owner@delta.example',
  company_id: '12',
  checked_at: 1,
  is_seller: false,
};

let platform: FakePlatform;
let state: ReturnType<typeof fakeCompanyState>;

/** Sends a message as a page would; fields are as loose as a page could send them. */
async function ask(type: keyof typeof localFirstMessages, fields: object = {}): Promise<Fields> {
  return fieldsOf(await localFirstMessages[type].handle({ type, ...fields }, {}));
}

/**
 * Looked up anew at each call rather than kept, since install replaces the storage beneath it
 * within a test.
 */
const adapter = () => ensureLocalAdapterForAccount(OWNER);
/**
 * The cast hides that an unknown id gives undefined, which some tests check for.
 */
const held = (id: string) =>
  adapter()
    .items()
    .find((item) => item.id === id) as LocalQueueItem;
const lineOf = (item: LocalQueueItem, index = 0) =>
  fieldsOf(listOf(fieldsOf(item.document).invoiceLines)[index]);

/**
 * Leaves the company state alone, so what one device has shared there outlasts the change to
 * another. The queue chosen before is dropped as well, or the new device would go on with the old
 * one's.
 */
function install() {
  globalThis.indexedDB = new IDBFactory();
  platform = fakePlatform();
  usePlatform(platform);
  platform.storage.local.records = { [KEY_TOKEN]: 'token', [KEY_ACCOUNT]: OWNER };
  useDeviceQueue(null);
}

beforeEach(() => {
  install();
  state = fakeCompanyState();
  // Ties a change of the map to the real pass over the queue, from which the reevaluated count in
  // the answers comes. The runner's kick is a mock, so that tests can count how often signing
  // would be started.
  neighbours.localFirst.itemMapChanged = reevaluateLocalQueueWithItemMap;
  neighbours.runner.kick = vi.fn();
});

/**
 * Carries what the edit dialog does not send, such as the exchange rate, the weight,
 * valueDifference and itemsDiscount, so that an edit which drops one of them shows up.
 */
const EXPORT_LINE = {
  description: 'Dates',
  itemCode: '10001234',
  unitType: 'KGM',
  extra: { weightUnitType: 'KGM', weightQuantity: 5, internalCode: 'D-1' },
  quantity: 2,
  currency: 'USD',
  sold: '10.5',
  fx: '48.33333',
  discAmount: 10,
  valueDifference: 3,
  itemsDiscount: 2,
  taxes: [
    { taxType: 'T2', subType: 'Tbl01', rate: 8 },
    { taxType: 'T1', subType: 'V009', rate: 14 },
    { taxType: 'T4', subType: 'W002', rate: 2 },
  ],
};

/**
 * Puts one invoice with a line in dollars and a line in pounds into the queue. The raw delivery is
 * returned too, so that a test can deliver the very same thing again.
 */
async function putExport() {
  const document = documentFromSpec({
    documentType: 'i',
    dateTimeIssued: '2026-03-01T10:00:00Z',
    internalId: 'EXP-1',
    receiver: { type: 'B', id: '123456789', name: 'Nile' },
    extraDiscount: 1.5,
    lines: [EXPORT_LINE, { ...EXPORT_LINE, currency: 'EGP', unitPriceEgp: 100 }],
  });
  const raw = { id: 'feed:1', internal_id: 'EXP-1', source: 'feed', document };
  await adapter().put(raw);
  return { document, raw };
}

/** What the dialog sends for the two lines above, unchanged. */
function patchOf({ invoiceLines }: Awaited<ReturnType<typeof putExport>>['document']) {
  // Built from the finished document, so each value equals what is stored. A test changes one
  // member of it and can then expect that nothing else moves.
  return {
    doc_kind: 'invoice',
    buyer_type: 'B',
    buyer_id: '123456789',
    buyer_name: 'Nile',
    wht_rate: 2,
    lines: invoiceLines.map((line, place) => ({
      line: place,
      description: line.description,
      itemCode: line.itemCode,
      quantity: line.quantity,
      unitPrice: line.unitValue.amountEGP,
      taxType: 'T1',
      subType: 'V009',
      taxRate: 14,
      tableRate: 8,
      unitType: line.unitType,
      discount: line.discount,
    })),
  };
}

test('an edit of the buyer’s name changes nothing else, and the next delivery leaves it alone', async () => {
  const { document, raw } = await putExport();
  const patch = { ...patchOf(document), buyer_name: 'Nile Trade' };
  expect(await ask('local-invoice-edit', { id: 'feed:1', patch })).toMatchObject({ ok: true });
  expect(held('feed:1').document).toEqual({
    ...document,
    receiver: { ...document.receiver, name: 'Nile Trade' },
  });
  // The source still sends the old name. Its delivery has to count as known and must not undo the
  // owner's edit.
  expect(await adapter().put(raw)).toMatchObject({ duplicate: true });
  expect(held('feed:1').document).toMatchObject({ receiver: { name: 'Nile Trade' } });
});

test('an invoice that the owner made a receipt is known again, from whichever source it comes', async () => {
  const { document, raw } = await putExport();
  await ask('local-invoice-edit', { id: 'feed:1', patch: { ...patchOf(document), doc_kind: 'receipt' } });
  // The second delivery has another id and source, so it can be known again just by what the
  // invoice itself says. The same must hold once the invoice has left the queue.
  const again = [raw, { ...raw, id: 'excel:2', source: 'excel' }];
  expect(await adapter().putAll(again)).toMatchObject([{ duplicate: true }, { duplicate: true }]);
  expect(held('feed:1').doc_kind).toBe('receipt');
  await leaveQueue(adapter());
  expect(held('feed:1')).toBeUndefined();
  expect(await adapter().putAll(again)).toMatchObject([{ duplicate: true }, { duplicate: true }]);
});

// Each row gives the buyer's type, the number as typed, the number as stored and the problems. A
// number that cannot be brought into the form for its type stays as typed: 12-345-678 has eight
// digits and keeps its dashes. 00201012345678 has the fourteen digits of a national number and is
// refused all the same, so length alone does not decide.
test.each([
  ['B', '١٢٣-٤٥٦-٧٨٩', '123456789', []],
  // As copied out of an Arabic text, with its invisible mark.
  ['B', '\u200f123456789', '123456789', []],
  ['B', 'EG123456789', '123456789', []],
  ['P', 'A123456789', 'A123456789', ['BUYER_NATIONAL_ID_INVALID']],
  ['P', '00201012345678', '00201012345678', ['BUYER_NATIONAL_ID_INVALID']],
  ['P', '2 900101 1234567', '29001011234567', []],
  ['B', '12-345-678', '12-345-678', ['BUYER_TAX_ID_INVALID']],
  ['F', '12-3456789', '12-3456789', []],
])('a buyer of type %s with the number %s', async (buyer_type, buyer_id, id, problems) => {
  const { document } = await putExport();
  // The country goes with each row so that the foreign buyer's result turns on the number alone; a
  // quick invoice without it gets BUYER_COUNTRY_MISSING.
  const patch = { ...patchOf(document), buyer_type, buyer_id, buyer_country: 'DE' };
  expect(await ask('local-invoice-edit', { id: 'feed:1', patch })).toMatchObject({ item: { problems } });
  expect(held('feed:1').document).toMatchObject({ receiver: { id } });
});

test('an edit changes what it names, and the document adds up again', async () => {
  const { document } = await putExport();
  const patch = patchOf(document);
  Object.assign(patch.lines[0]!, { quantity: 3 });
  // Two units at 1 pound are worth 2, less than the line's discount of 10. The discount therefore
  // has to shrink to 2 and the net total to 0 instead of going below it.
  Object.assign(patch.lines[1]!, { unitPrice: 1, taxType: 'T1', subType: 'V010', taxRate: 5 });
  // The withholding rate is given once for the invoice and must reach the T4 tax of the lines. On
  // the first line, rate 2 under W002 becomes rate 3 under W004.
  await ask('local-invoice-edit', { id: 'feed:1', patch: { ...patch, wht_rate: 3 } });
  const item = held('feed:1');
  expect(equationProblems(item.document)).toEqual([]);
  expect(lineOf(item)).toMatchObject({
    quantity: 3,
    weightQuantity: 5,
    unitValue: { currencySold: 'USD', amountSold: 10.5, currencyExchangeRate: 48.33333 },
    valueDifference: 3,
    itemsDiscount: 2,
    taxableItems: [
      { taxType: 'T2' },
      { taxType: 'T1', rate: 14 },
      { taxType: 'T4', subType: 'W004', rate: 3 },
    ],
  });
  // Table tax stays beside the chosen one, and the discount within the line's worth.
  expect(lineOf(item, 1)).toMatchObject({
    discount: { amount: 2 },
    netTotal: 0,
    taxableItems: [{ taxType: 'T1', subType: 'V010', rate: 5 }, { taxType: 'T2' }, { taxType: 'T4' }],
  });
});

const [PRICE, TAX, OTHER] = ['LINE_PRICE_INVALID', 'VAT_RATE_INVALID', 'OTHER'];
test.each([
  ['nothing', {}, {}, [PRICE, TAX, OTHER]],
  ["the buyer's number", { buyer_id: '987654321' }, {}, [PRICE, TAX]],
  ['an item code', {}, { itemCode: '10009999' }, [PRICE, TAX]],
  ['a tax of the same amount', {}, { subType: 'V008' }, [PRICE]],
  ['a price, by less than is rounded', {}, { unitPrice: 100.001 }, [TAX]],
])('what its source found wrong holds until that is changed: an edit of %s', async (_, buyer, line, left) => {
  const { document, raw } = await putExport();
  const problems = [PRICE, TAX, OTHER];
  // A browser gives stored members back in the order of their names.
  await adapter().put({ ...raw, id: 'x', internal_id: 'X-1', document: canonicalOrder(document), problems });
  // In the first row the patch repeats the stored values. It must count as no edit, although the
  // members of the stored document now stand in another order.
  const patch = { ...patchOf(document), ...buyer };
  Object.assign(patch.lines[1]!, line);
  await ask('local-invoice-edit', { id: 'x', patch });
  expect(held('x').problems).toEqual(left);
});

const SOLD = { description: 'Dates', itemCode: '10001234', quantity: 1 };
// Both forms give an amount in dollars without an exchange rate, one in the shape a shop sends and
// one in that of a finished invoice.
test.each([
  ['a shop', { lines: [{ ...SOLD, currency: 'USD', unitPriceEgp: '100' }] }],
  ['a feed', { invoiceLines: [{ ...SOLD, unitValue: { currencySold: 'USD', amountSold: 100 } }] }],
])('dollars of %s that nobody can convert become no pounds by an edit', async (_source, document) => {
  await adapter().put({ id: 'x', internal_id: 'X-1', document: { receiver: { type: 'P' }, ...document } });
  const before = held('x');
  expect(before.problems).toContain('INVOICE_UNREADABLE');
  // The dialog shows the unknown price as 0.
  const patch = { buyer_name: 'Nile', lines: [{ ...SOLD, unitPrice: 0 }] };
  // Saving the 0 would turn an unknown price into a real one. The edit is refused as a whole, so
  // the new buyer's name is not kept either.
  expect(await ask('local-invoice-edit', { id: 'x', patch })).toMatchObject({ error: 'INVOICE_UNREADABLE' });
  expect(held('x')).toEqual(before);
});

test.each<[string, LocalQueueItem['status'], object]>([
  ['an invoice that is being entered', 'signing', { error: 'CANNOT_EDIT_AFTER_SUBMIT' }],
  ['an invoice that the owner rejected', 'rejected', { ok: true }],
])('an edit of %s', async (_what, status, answer) => {
  const { document } = await putExport();
  // Sets the status directly, so no signing has to run. An edit of a rejected invoice is accepted
  // but does not bring it back into review.
  await adapter().updateItem('feed:1', (item) => ({ ok: true, item: { ...item, status } }));
  expect(await ask('local-invoice-edit', { id: 'feed:1', patch: patchOf(document) })).toMatchObject(answer);
  expect(held('feed:1').status).toBe(status);
});

/**
 * One line of 1000 at 14 percent gives 140 of tax and a total of 1140, the base for the sums in
 * the table below.
 */
const QUICK = {
  internal_id: 'Q-1',
  buyer_type: 'B',
  buyer_id: '123-456-789',
  buyer_name: 'Nile',
  lines: [{ description: 'Tea', itemCode: 'EG-123456789-1', quantity: 1, unitPrice: 1000 }],
};

// Each row gives the changes to QUICK, the members expected in the document and the problems.
// Withholding is taken off: 1000 + 140 - 30 = 1110. The foreign buyer pays no tax, so 1000 stays
// 1000. Twenty-two units come to 22 × 1140 = 25,080, an amount at which a buyer of type P is held
// back for his number.
test.each([
  [{}, { totalAmount: 1140, taxTotals: [{ taxType: 'T1', amount: 140 }] }, []],
  [
    { wht_rate: 3 },
    {
      totalAmount: 1110,
      taxTotals: [
        { taxType: 'T1', amount: 140 },
        { taxType: 'T4', amount: 30 },
      ],
    },
    [],
  ],
  [
    { buyer_type: 'F', buyer_id: 'P123', buyer_country: 'DE', buyer_address: 'Bremen' },
    {
      totalAmount: 1000,
      receiver: { id: 'P123', address: { country: 'DE', governate: 'Bremen', street: 'Bremen' } },
    },
    [],
  ],
  [{ buyer_type: 'F', buyer_id: 'P123' }, {}, ['BUYER_COUNTRY_MISSING']],
  [
    { buyer_address: 'القاهرة - مصر' },
    { receiver: { address: { country: 'EG', governate: 'القاهرة', regionCity: 'القاهرة - مصر' } } },
    [],
  ],
  [{ buyer_id: '١٢٣-٤٥٦-٧٨٩' }, { receiver: { id: '123456789' } }, []],
  [{ buyer_id: '12345678' }, {}, ['BUYER_TAX_ID_INVALID']],
  [
    { buyer_type: 'P', lines: [{ ...QUICK.lines[0], quantity: 22 }] },
    { totalAmount: 25_080 },
    ['BUYER_ID_REQUIRED_OVER_THRESHOLD'],
  ],
  [{ lines: [{ ...QUICK.lines[0], itemCode: '' }] }, {}, ['ITEM_CODE_UNMAPPED']],
])('a quick invoice with %j', async (changes, document, problems) => {
  // Both flags are set in each row, to show that problems outweigh them: such an invoice stays in
  // review and the runner is not kicked.
  const answer = await ask('local-quick-invoice-create', {
    invoice: { ...QUICK, ...changes },
    approve_now: true,
    sign_now: true,
  });
  expect(answer).toMatchObject({
    ok: true,
    problems,
    status: problems.length ? 'queued_review' : 'approved',
  });
  const item = held(String(answer.id));
  expect(item.document).toMatchObject(document);
  expect(item.document).not.toHaveProperty('issuer');
  expect(equationProblems(item.document)).toEqual([]);
  // The full check applies to invoices without problems; the others are expected to fail it,
  // though their sums must still add up.
  if (problems.length === 0) expect(documentProblems(item.document)).toEqual([]);
  expect(neighbours.runner.kick).toHaveBeenCalledTimes(problems.length ? 0 : 1);
});

test('a number that the queue holds is refused, and the invoice that has it is not approved', async () => {
  const first = await ask('local-quick-invoice-create', { invoice: QUICK });
  // The flags must not act on the invoice that already has the number. The first one was created
  // without them and has to stay in review.
  const again = await ask('local-quick-invoice-create', {
    invoice: QUICK,
    approve_now: true,
    sign_now: true,
  });
  expect(again).toEqual({ ok: false, error: 'DUPLICATE_INVOICE_DIFFERENT_CONTENT' });
  expect(held(String(first.id)).status).toBe('review');
  expect(neighbours.runner.kick).not.toHaveBeenCalled();
});

// The table belongs to the server's queue here. Edit and create have to answer NOT_CUSTOMER_LOCAL;
// for the other messages the answer does not matter, just that the table comes out unchanged.
test('an account whose invoices are on the server keeps its table, whatever the owner presses', async () => {
  const table = { s1: { id: 's1', internal_id: 'S-1' } };
  const seller = { ...OWNER, is_seller: true };
  Object.assign(platform.storage.local.records, { [KEY_ACCOUNT]: seller, quorvalen_q_items: table });
  await syncCustomerLocalRuntime(seller);
  for (const type of ['local-invoice-edit', 'local-quick-invoice-create'] as const)
    expect(await ask(type, { id: 's1', invoice: QUICK })).toEqual({ ok: false, error: 'NOT_CUSTOMER_LOCAL' });
  await ask('local-item-code-op', { op: 'hold' });
  await ask('local-item-code-op', { op: 'approve', egs_code: 'EG-1-2' });
  await ask('local-pos-rules-set', { pos: {}, source: 'odoo', rule: {} });
  await ask('local-recovery-create');
  await ask('local-invite-accept', { url: String((await ask('local-invite-create')).url) });
  expect(platform.storage.local.records.quorvalen_q_items).toEqual(table);
});

// An invoice in attention or posting keeps the account on its device queue even though it is a
// seller now. A rejected one does not hold it back; the account moves, and the number is noted as
// left behind.
test.each([
  ['attention', true],
  ['posting', true],
  ['rejected', false],
] as const)(
  'an account that moves to the server with an invoice in %s stays on its own queue: %s',
  async (status, stays) => {
    const { id } = await ask('local-quick-invoice-create', { invoice: QUICK });
    await adapter().updateAll((item) => ({ ...item, status, error_text: 'PORTAL_VALIDATION' }));
    const moved = { ...OWNER, is_seller: true };
    await syncCustomerLocalRuntime(moved);
    // Gives undefined whether there is no local queue any more or the queue lacks the invoice, so
    // one check covers the move.
    expect((await localAdapterOf(moved))?.item(String(id))?.status).toBe(stays ? status : undefined);
    const left = platform.storage.local.records[KEY_LEFT_BEHIND];
    expect(left).toEqual(stays ? undefined : { company_id: '12', numbers: [QUICK.internal_id] });
  },
);

test('an account that moves to its device names what still waits on the server, until its owner has seen it', async () => {
  const { records } = platform.storage.local;
  // Rows of the server's queue have ids of 32 digits here, unlike excel:1, which shares the table
  // but must not be named.
  const row = (digit: string, status: string) => {
    const id = digit.repeat(32);
    return [id, { id, status, seq: -Number(digit), internal_id: `S-${digit}` }];
  };
  const here = { id: 'excel:1', status: 'queued_review', internal_id: 'H-1' };
  const receipt = { id: '5'.repeat(32), status: 'approved', internal_id: 'S-5', doc_kind: 'receipt' };
  // Just S-1 and S-2 are expected in the note. S-4 is already valid, S-3 has a submission recorded
  // below, S-5 is a receipt and H-1 has an id of the device's kind.
  const rows = [row('1', 'queued_review'), row('2', 'approved'), row('3', 'approved'), row('4', 'valid')];
  records.quorvalen_q_items = { ...Object.fromEntries(rows), [here.id]: here, [receipt.id]: receipt };
  records[KEY_SUBMITTED] = { 'S-3': { state: 'submitted', at: 1, item_id: '3'.repeat(32) } };
  // A note from an earlier move, which the new one has to replace rather than extend.
  records[KEY_LEFT_BEHIND] = { company_id: '12', numbers: ['OLD'] };
  await syncCustomerLocalRuntime(OWNER);
  const left = { company_id: '12', isOnServer: true, numbers: ['S-1', 'S-2'] };
  expect(records[KEY_LEFT_BEHIND]).toEqual(left);
  // With each start of the worker.
  await syncCustomerLocalRuntime(OWNER);
  expect(records[KEY_LEFT_BEHIND]).toEqual(left);

  // Now the way back: an invoice in the device's queue is named when the account goes to the
  // server, this time without isOnServer.
  await ask('local-quick-invoice-create', { invoice: QUICK });
  const feed = vi.spyOn(neighbours.runner, 'feed');
  await syncCustomerLocalRuntime({ ...OWNER, is_seller: true });
  expect(records[KEY_LEFT_BEHIND]).toEqual({ company_id: '12', numbers: [QUICK.internal_id] });
  // What waits there is read at once, and not at each start of the worker.
  await syncCustomerLocalRuntime({ ...OWNER, is_seller: true });
  expect(feed).toHaveBeenCalledOnce();
});

/**
 * The shop's own code also stands in itemCode. OIL is no item code, so its line waits for the map,
 * whereas EG-123456789-1001 passes as it is.
 */
const shopInvoice = (number: string, source: string, codes: string[]) => ({
  id: `${source}:${number}`,
  internal_id: number,
  source,
  document: {
    internalId: number,
    dateTimeIssued: '2026-03-01',
    receiver: { type: 'P' },
    lines: codes.map((externalCode) => ({
      description: `Name of ${externalCode}`,
      externalCode,
      itemCode: externalCode,
      quantity: 1,
      unitPriceEgp: 5,
      unitType: 'EA',
    })),
  },
});

test('mapping a code frees every invoice that waited for it alone', async () => {
  // The first invoice has OIL twice and must still count once, which makes three invoices for it.
  // The code named constructor would be found on any plain object, so a careless lookup in the map
  // would take it for mapped.
  await adapter().putAll([
    shopInvoice('1', 'excel', ['OIL', 'OIL']),
    shopInvoice('2', 'odoo', ['OIL']),
    shopInvoice('3', 'odoo', ['OIL', 'constructor']),
  ]);
  expect(held('excel:1').problems).toEqual(['ITEM_CODE_UNMAPPED']);
  const { body } = await ask('local-item-map-get');
  expect(fieldsOf(body).unmapped).toEqual([
    { external_code: 'OIL', name: 'Name of OIL', invoices: 3, channels: ['excel', 'odoo'] },
    { external_code: 'constructor', name: 'Name of constructor', invoices: 1, channels: ['odoo'] },
  ]);
  const entry = { external_code: 'OIL', egs_code: 'EG-123456789-1001', unit_type: 'LTR' };
  // The third invoice counts as changed too, since its OIL line gets a code, but it keeps its
  // problem because of the other line.
  expect(await ask('local-item-map-set', { params: entry })).toMatchObject({
    body: { count: 1, reevaluated: 3 },
  });
  expect(lineOf(held('excel:1'), 1)).toMatchObject({
    itemCode: 'EG-123456789-1001',
    itemType: 'EGS',
    unitType: 'LTR',
  });
  expect(['excel:1', 'odoo:2', 'odoo:3'].map((id) => held(id).problems)).toEqual([
    [],
    [],
    ['ITEM_CODE_UNMAPPED'],
  ]);
  // The same order delivered again still carries OIL and must not overwrite the code that the map
  // gave.
  await adapter().put(shopInvoice('2', 'odoo', ['OIL']));
  expect(lineOf(held('odoo:2')).itemCode).toBe('EG-123456789-1001');
});

test('in the automatic mode the owner’s rule approves a shop’s invoices, and no others', async () => {
  platform.native.onRequest = (_request, port) =>
    port.answer({
      ok: true,
      pin_saved: true,
      stdout: JSON.stringify({ certificate: 'present', tries_left: 5, pin_state: 'ok' }),
    });
  // The rule is filed under woocommerce while the invoices come with the source woo, so the two
  // names have to meet.
  await ask('local-pos-rules-set', { source: 'woocommerce', rule: { auto_approve: true } });
  const ready = (number: string, source: string) => shopInvoice(number, source, ['EG-123456789-1001']);
  // One invoice that the rule covers, one from a shop without a rule, and one that the rule covers
  // but that lacks an item code.
  await adapter().putAll([ready('1', 'woo'), ready('2', 'odoo'), shopInvoice('3', 'woo', ['OIL'])]);
  // Syncs before it looks, because the rule takes effect during a sync and not when an invoice is
  // put into the queue.
  const statuses = async () => {
    await qSync();
    return adapter()
      .items()
      .map(({ status }) => status);
  };
  expect(await statuses()).toEqual(['review', 'review', 'review']);
  platform.storage.local.records[KEY_MODE] = 'auto';
  expect(await statuses()).toEqual(['approved', 'review', 'review']);
  // The rule still fits this invoice, but the owner's rejection has to outlast the next sync.
  await adapter().reject('woo:1');
  expect(await statuses()).toEqual(['rejected', 'review', 'review']);

  // The next company's shop counts its orders from 1, too.
  const nile = { ...OWNER, email: 'owner@nile.example', company_id: '13' };
  platform.storage.local.records[KEY_ACCOUNT] = nile;
  await syncCustomerLocalRuntime(nile);
  platform.storage.local.records[KEY_MODE] = 'auto';
  await ask('local-pos-rules-set', { source: 'woocommerce', rule: { auto_approve: true } });
  // The id woo:1 was rejected in the first company. Approval here shows that the two companies'
  // queues do not share their invoices.
  const next = ensureLocalAdapterForAccount(nile);
  await next.put(ready('1', 'woo'));
  await qSync();
  expect(next.item('woo:1')).toMatchObject({ status: 'approved' });
});

test('an invoice waits for as long as the tax authority has not approved its code', async () => {
  const map = (portal_status: string) => ({
    OIL: { external_code: 'OIL', egs_code: 'EG-123456789-1001', portal_status },
  });
  // Written straight into storage, past the usual change of the map, so the queue is not looked
  // through again until the test asks for it.
  platform.storage.local.records[KEY_LOCAL_ITEM_MAP] = map('submitted');
  await adapter().put(shopInvoice('1', 'odoo', ['OIL']));
  // With neither id nor code, the hold takes in the invoices with an uncoded line. This one
  // qualifies although OIL has an entry, as an entry that is merely submitted gives the line no
  // code.
  expect(await ask('local-item-code-op', { op: 'hold', code: '' })).toMatchObject({ held_ids: ['odoo:1'] });
  // Another delivery must not put ITEM_CODE_UNMAPPED back, which would ask the owner again for a
  // code he has already chosen.
  await adapter().put(shopInvoice('1', 'odoo', ['OIL']));
  expect(held('odoo:1').problems).toEqual(['ITEM_CODE_PENDING_APPROVAL']);
  platform.storage.local.records[KEY_LOCAL_ITEM_MAP] = map('approved');
  expect(await reevaluateLocalQueueWithItemMap()).toBe(1);
  expect(held('odoo:1').problems).toEqual([]);
  expect(lineOf(held('odoo:1')).itemCode).toBe('EG-123456789-1001');
});

test('settings keep to their forms; each change leaves the others', async () => {
  // The space is trimmed and the forty letters are cut to thirty; the activity code keeps its
  // digits, so 47-11 becomes 4711.
  await ask('local-pos-rules-set', {
    pos: { branch_code: ` ${'b'.repeat(40)}`, device_serial: 'S1', activity_code: '47-11' },
  });
  // Odoo is filed in lower case without its spaces, the unknown kind x falls back to invoice, and
  // the text 'true' does not switch automatic approval on.
  await ask('local-pos-rules-set', { source: ' Odoo ', rule: { doc_kind: 'x', auto_approve: 'true' } });
  await ask('local-settings-set', { settings: { doc_kind: 'auto' } });
  expect(await ask('local-pos-rules-get')).toEqual({
    ok: true,
    settings: {
      tax_type: 'T1',
      tax_subtype: 'V009',
      doc_kind: 'auto',
      pos: { branch_code: 'b'.repeat(30), device_serial: 'S1', activity_code: '4711' },
    },
    rules: { odoo: { doc_kind: 'invoice', tax_type: 'T1', tax_subtype: 'V009', auto_approve: false } },
  });
});

test('a recovery code leaves the names of the fences as they are', async () => {
  const claim = async (number: string) => {
    await ask('local-quick-invoice-create', {
      invoice: { ...QUICK, internal_id: number },
      approve_now: true,
    });
    return adapter().claimBatch();
  };
  // This claim sets up the first fence before there is a recovery code; its name is what the rest
  // of the test compares with.
  await claim('Q-1');
  const [fence] = [...state.fences.keys()];
  // The pattern leaves out I, O, 0 and 1, which are easily mistaken for one another when a code is
  // copied by hand.
  expect(await ask('local-recovery-create')).toMatchObject({
    recovery_code: expect.stringMatching(/^QVN(-[A-HJ-NP-Z2-9]{4}){4}$/),
    epoch: 1,
  });
  expect(state.wraps).toMatchObject([{ kind: 'device' }, { kind: 'recovery', cdk_version: 1 }]);
  // Reloading makes the queue start again from what is stored. If the recovery code had changed
  // the way fences are named, the report on Q-1 would leave a different set of names.
  await adapter().reload();
  await adapter().reportRejected('Q-1', '', 'for the test');
  expect([...state.fences.keys()]).toEqual([fence]);
});

test('a new device gets the company’s key back by the recovery code, however it is typed', async () => {
  const { recovery_code } = await ask('local-recovery-create');
  await ask('local-quick-invoice-create', { invoice: QUICK, approve_now: true });
  await adapter().claimBatch();
  // Lower case, with spaces for the dashes, as somebody might type the code from paper.
  const typed = String(recovery_code).toLowerCase().replaceAll('-', ' ');
  install();
  // Four groups of AAAA have the right form but open nothing, while QVN-1 is too short. Both get
  // the same answer.
  const other = `QVN-${'AAAA-'.repeat(4).slice(0, -1)}`;
  for (const code of ['QVN-1', other])
    expect(await ask('local-recovery-restore', { code })).toMatchObject({ error: 'INVALID_CODE' });
  expect(await ask('local-recovery-restore', { code: typed })).toEqual({ ok: true, epoch: 1 });
  // The restored device claims the number that the lost one had already claimed. One fence in all
  // shows that both arrive at the same name, and so hold the same key.
  await ask('local-quick-invoice-create', { invoice: QUICK, approve_now: true });
  await adapter().claimBatch();
  expect(state.fences.size).toBe(1);
  // With the company's stored wraps gone, even the right code finds nothing to open, which is
  // reported differently from a wrong code.
  state.wraps.length = 0;
  install();
  expect(await ask('local-recovery-restore', { code: typed })).toMatchObject({ error: 'RECOVERY_NOT_FOUND' });
});

test('a second device takes over the company’s key by its invite, and meets the first at its fences', async () => {
  const { url } = await ask('local-invite-create');
  await ask('local-quick-invoice-create', { invoice: QUICK, approve_now: true });
  await adapter().claimBatch();
  // A second invite, not used by any device, so that the failures below cannot come from its
  // having been accepted before.
  const { url: other } = await ask('local-invite-create');
  install();
  // The new device already has an approved invoice of its own before it accepts the invite. Its
  // claim comes after that, with the company's key, and so meets the first device's fence.
  await ask('local-quick-invoice-create', { invoice: QUICK, approve_now: true });
  expect(await ask('local-invite-accept', { url })).toEqual({ ok: true, epoch: 1 });
  await adapter().claimBatch();
  expect(state.fences.size).toBe(1);
  // Cutting the link at the first & drops the rest of it. This has to fail with another error than
  // a link that has no secret.
  const [wrong] = String(other).split('&');
  expect(await ask('local-invite-accept', { url: '#i=1' })).toMatchObject({ error: 'INVITE_SECRET_MISSING' });
  expect(await ask('local-invite-accept', { url: wrong })).toMatchObject({ error: 'INVITE_WRAP_NOT_FOUND' });
});

test('a device is confirmed by the code that both show, and by no other', async () => {
  // The device key lives in IndexedDB, so a second database stands in for the other device just
  // long enough to make its key. Then the first is put back.
  const own = globalThis.indexedDB;
  globalThis.indexedDB = new IDBFactory();
  const peer_pub_b64 = toBase64((await ensureDeviceKey()).spki);
  globalThis.indexedDB = own;
  // Sorted, so that both devices hash the same text whichever of the two keys is their own.
  const pair = [toBase64((await ensureDeviceKey()).spki), peer_pub_b64].toSorted((a, b) => (a < b ? -1 : 1));
  const digest = createHash('sha256')
    .update(['12', 1, ...pair].join('|'))
    .digest();
  // The first four bytes of the digest, read as an unsigned number, are cut to their last six
  // digits: 1234567890 would give 567890. Padding keeps leading zeros, so 42 would be shown as
  // 000042.
  const code = String(digest.readUInt32BE() % 1_000_000).padStart(6, '0');
  // The next number up, with 999999 going round to 000000, so it has six digits and is sure to
  // differ.
  const other = String((Number(code) + 1) % 1_000_000).padStart(6, '0');

  expect(await ask('local-device-confirm', { code: ` ${code} `, peer_pub_b64 })).toMatchObject({
    ok: true,
    confirmed_code: code,
  });
  // A wrong code, a missing key of the other device, and a code without its first digit. The last
  // must fail even if that digit is a zero, so codes have to be compared as text and not as
  // numbers.
  const refused = [{ code: other, peer_pub_b64 }, { code }, { code: code.slice(1), peer_pub_b64 }];
  for (const fields of refused)
    expect(await ask('local-device-confirm', fields)).toEqual({ ok: false, error: 'INVALID_CODE' });
});
