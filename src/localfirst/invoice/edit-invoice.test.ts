import { expect, test } from 'vitest';
import { correctedDocument } from '../../android/document';
import { LOCAL_ADDRESS } from '../../documents/buyer';
import { documentFromSpec } from '../../documents/document-from-spec';
import type { LineSpec } from '../../documents/line';
import { isCodePending, linesOf } from '../../item-codes/line-codes';
import type { Fields } from '../../shared/records';
import { freshItem, type LocalQueueItem } from '../queue/records';
import { corrected } from './edit-invoice';

const [DIFFERS, NEGATIVE, RATE] = [
  'TOTALS_DO_NOT_ADD_UP',
  'NEGATIVE_LINE_NOT_SUPPORTED_YET',
  'VAT_RATE_INVALID',
];

const vat = { taxType: 'T1', subType: 'V009', rate: 14 };
const sold = (quantity: number, unitPriceEgp: number, more: LineSpec = {}): LineSpec => ({
  ...{ description: 'زيت', itemCode: 'EG-100200300-1', unitType: 'EA', taxes: [vat] },
  ...{ quantity, unitPriceEgp, ...more },
});

function held(total: number, problems: string[], lines: LineSpec[], currency = 'EGP'): LocalQueueItem {
  const document = documentFromSpec({
    documentType: 'i',
    internalId: 'A-1',
    dateTimeIssued: '2026-12-02T00:00:00Z',
    receiver: { type: 'B', id: '100200300', name: 'الريم' },
    lines,
  });
  const source_total = { total, currency, rounding: 0.022 };
  return freshItem({ id: 'odoo:1', internal_id: 'A-1', source: 'odoo', problems, document, source_total });
}

/** The problems that are left after each of these corrections. */
function problemsAfter(item: LocalQueueItem, ...patches: Fields[]): (readonly string[])[] {
  let present = item;
  return patches.map((patch) => {
    const answer = corrected(present, patch);
    if (!answer.ok) throw new Error(answer.error);
    present = answer.item;
    return present.problems;
  });
}

const taxed = { taxType: 'T1', subType: 'V009', taxRate: 14 };

test('a deduction can only be taken out, and its amount has to find its place', () => {
  const item = held(513, [NEGATIVE], [sold(5, 100), sold(1, -50)]);
  expect(item.document).toMatchObject({ totalAmount: 513 });
  const [cheaper, without] = [{ line: 0, unitPrice: 90 }, { line: 0 }];
  const left = problemsAfter(
    item,
    { lines: [cheaper, { line: 1 }] },
    { lines: [cheaper, { line: 1 }], kept_total: { total: 456, source: 513 } },
    { lines: [without] },
    { buyer_name: 'الريم للأغذية' },
    { lines: [{ line: 0, quantity: 4 }] },
    { lines: [{ line: 0, quantity: 5, unitPrice: 100, discount: { rate: 10, amount: 50 } }] },
  );
  expect(left).toEqual([[NEGATIVE, DIFFERS], [NEGATIVE], [], [], [DIFFERS], []]);
});

test('a tax that is missing on three lines is mended neither by one of them nor by other prices', () => {
  const line = sold(1, 1000, { taxes: [] });
  const item = held(3420, [RATE], [line, line, line]);
  const lines = (...corrections: object[]) => ({
    lines: [0, 1, 2].map((place) => ({ line: place, ...corrections[place] })),
  });
  expect(problemsAfter(item, lines(taxed), lines({}, taxed), lines({}, {}, taxed))).toEqual([
    [DIFFERS],
    [DIFFERS],
    [],
  ]);
  const dearer = { unitPrice: 1140 };
  expect(problemsAfter(item, lines(dearer), lines({}, dearer, dearer))).toEqual([[RATE, DIFFERS], [RATE]]);
});

test("the owner's word holds for the two totals that he saw, and for no others", () => {
  const item = held(120, [DIFFERS], [sold(1, 100)]);
  const keeps = { kept_total: { total: 114, source: 120 } };
  const price = (unitPrice: number) => ({ lines: [{ line: 0, unitPrice }] });
  expect(problemsAfter(item, keeps, price(90), price(100), { ...price(100), kept_total: null })).toEqual([
    [],
    [DIFFERS],
    [],
    [DIFFERS],
  ]);
  expect(problemsAfter(held(130, [DIFFERS], [sold(1, 100)]), keeps)).toEqual([[DIFFERS]]);
});

test('an invoice in dollars is compared in dollars', () => {
  const dollars = { currency: 'USD', sold: 100, fx: '48.33333' };
  const item = held(114, [], [sold(1, 0, dollars)], 'USD');
  const price = (unitPrice: number) => ({ lines: [{ line: 0, unitPrice }] });
  expect(problemsAfter(item, { buyer_name: 'Nile' }, price(4000), price(4833.333))).toEqual([
    [],
    [DIFFERS],
    [],
  ]);
});

test('an invoice that an older version took in has no total to compare with', () => {
  const { source_total: _, ...item } = held(0, [RATE], [sold(1, 100, { taxes: [] })]);
  expect(problemsAfter(item, { lines: [{ line: 0, ...taxed }] })).toEqual([[]]);
});

test('a buyer who turns out to live here keeps no city abroad', () => {
  const item = held(114, [], [sold(1, 100)]);
  const address = { country: 'AE', regionCity: 'Dubai', street: 'Al Wasl Road' };
  const abroad = { ...item, document: { ...item.document, receiver: { type: 'F', id: 'X', address } } };
  const answer = corrected(abroad, { buyer_type: 'B', buyer_id: '100200300' });
  expect(answer).toMatchObject({
    item: { document: { receiver: { type: 'B', address: { country: 'EG' } } } },
  });
  expect(JSON.stringify(answer)).not.toContain('Dubai');
});

test('an address that the owner leaves alone keeps its parts; the one that he types takes their place', () => {
  const item = held(114, [], [sold(1, 100)]);
  const address = { country: 'EG', governate: 'الغربية', regionCity: 'طنطا', street: 'البحر' };
  const receiver = { type: 'B', id: '100200300', name: 'الريم', address };
  const written = { ...item, document: { ...item.document, receiver } };
  const addressAfter = (patch: object) => {
    const answer = corrected(written, { buyer_type: 'B', buyer_name: 'المدى', ...patch });
    return answer.ok && answer.item.document?.receiver?.address;
  };
  expect(addressAfter({})).toEqual(address);
  expect(addressAfter({ buyer_address: 'بنها' })).toEqual({
    country: 'EG',
    regionCity: 'بنها',
    street: 'بنها',
  });
  expect(addressAfter({ buyer_address: LOCAL_ADDRESS })).toEqual({ country: 'EG' });
});

test.each([
  ['a computer', undefined],
  ['the phone', correctedDocument],
])('on %s a code or tax that its owner replaced holds the invoice no longer, and others do', (_, rebuilt) => {
  const open = { item_code_status: 'pending', item_code_pending: true, unclear_taxes: ['ضريبة 5%'] };
  const item = held(
    342,
    [],
    [1, 2, 3].map(() => sold(1, 100, { extra: open })),
  );
  const coded = { line: 0, itemCode: 'EG-100200300-2' };
  const retaxed = { line: 2, taxType: 'T1', subType: 'V009', taxRate: 5 };
  const answer = corrected(item, { lines: [coded, retaxed] }, rebuilt);
  const lines = answer.ok ? linesOf(answer.item.document) : [];
  expect(lines.map((line) => [isCodePending(line), line.unclear_taxes])).toEqual([
    [false, open.unclear_taxes],
    [true, undefined],
  ]);
});
