import { expect, test } from 'vitest';
import { addressIn, wholeAddress } from '../../documents/buyer';
import { mergedDocument } from '../merge/merge-document';
import { formatAddr, withoutRepeats } from './address';
import { normalizeIsoDate } from './dates';
import { normalizeDocument } from './document';
import { normalizeReceipt, withReceiptDetails } from './receipt';
import { normStatus } from './status';

const OWNER = '123456789';
const OTHER = '987654321';
const sale = { uuid: 'U1', issuerId: OWNER, receiverId: OTHER, dateTimeIssued: '2024-03-05T10:00:00Z' };
const lineWith = (rate: number, more: object = {}) => ({
  netTotal: 100,
  taxableItems: [{ taxType: 'T1', rate, amount: rate }],
  ...more,
});

test.each<[string, object, object]>([
  [
    'a total alone leaves the rest to be asked for',
    { total: 114 },
    { netAmount: 114, vatAmount: 0, needsHydrate: true },
  ],
  [
    'net and total tell the tax',
    { total: '1,140.00', netAmount: { amount: 1000 } },
    { vatAmount: 140, hydrated: true, needsHydrate: false },
  ],
  [
    'a difference that is no plain tax leaves the rest to be asked for',
    { total: 113, netAmount: 100 },
    { hydrated: false, needsHydrate: true },
  ],
  [
    'a sum of taxes that a table tax could be, the same',
    { total: 105, totalTaxes: 5 },
    { hydrated: false, needsHydrate: true },
  ],
  [
    'the taxes of its lines, where nothing else tells them apart',
    { total: 105, netAmount: 100, invoiceLines: [{ taxableItems: [{ taxType: 'T2', amount: 5 }] }] },
    { vatAmount: 0, scheduleTax: 5, hydrated: true },
  ],
  [
    'the taxes by their kind',
    {
      document: {
        taxTotals: [
          { taxType: 'T1', amount: 140 },
          { taxType: 'T2', amount: 10 },
          { taxType: 'T3', amount: 5 },
          { taxType: 'T4', amount: 30 },
          { taxType: 'T20', amount: 7 },
        ],
        netAmount: 1000,
      },
    },
    { vatAmount: 140, scheduleTax: 15, whtAmount: 30, whtRate: 3, fees: { T20: 7 }, totalAmount: 1132 },
  ],
  [
    'all lines count, and are kept',
    { invoiceLines: Array.from({ length: 45 }, (_, index) => lineWith(index ? 14 : 0)) },
    { netAmount: 4500, vatAmount: 616, isMixed: true, lines: expect.objectContaining({ length: 45 }) },
  ],
  [
    'a subtype of exports',
    {
      invoiceLines: [lineWith(0, { taxableItems: [{ taxType: 'T1', subType: 'v001', rate: 0, amount: 0 }] })],
    },
    { isExport: true, taxSubTypes: ['V001'] },
  ],
  [
    'other spellings',
    { TOTALAMOUNT: 50, DocumentStatusEN: 'Cancelled', status: 'Valid' },
    { totalAmount: 50, status: 'cancelled' },
  ],
  [
    'a failed validation',
    { status: 'Valid', validationResults: { validationSteps: [{ status: 'Invalid' }] } },
    { status: 'invalid', hasExplicitStatus: true },
  ],
  ['a request to cancel', { cancelRequestDate: '2024-03-06' }, { pendingAction: 'cancel_requested' }],
  [
    'a request that was declined',
    { cancelRequestDate: '2024-03-06', declineCancelRequestDate: '2024-03-07' },
    { pendingAction: '' },
  ],
  [
    'a request on an invalid document',
    { status: 'Invalid', rejectRequestDate: '2024-03-06' },
    { pendingAction: '' },
  ],
  [
    'a credit note for an export',
    { documentType: 'ec' },
    { kind: 'credit', isExport: true, hasExplicitKind: true },
  ],
])('a sale with %s', (_name, fields, expected) => {
  const document = normalizeDocument({ ...sale, ...fields }, OWNER);
  expect(document).toMatchObject({
    direction: 'sale',
    monthKey: '2024-03',
    quarterKey: '2024-Q1',
    ...expected,
  });
});

test.each([
  [2.4, 2.4],
  [2.5, 3],
  [0.5, 1],
  [10, 10],
])('%s withheld of 100 is a rate of %s', (amount, rate) => {
  const given = { netAmount: 100, taxTotals: [{ taxType: 'T4', amount }] };
  expect(normalizeDocument(given, OWNER).whtRate).toBe(rate);
});

test('only a purchase from a company lets its tax be deducted', () => {
  const purchase = { issuerId: OTHER, receiverId: OWNER, netAmount: 100, total: 114 };
  expect(normalizeDocument(purchase, OWNER)).toMatchObject({ direction: 'purchase', vatDeductible: true });
  const fromPerson = { ...purchase, issuerId: '29001011234567' };
  expect(normalizeDocument(fromPerson, OWNER)).toMatchObject({
    vatDeductible: false,
    counterpartyRin: '29001011234567',
  });
  const atFivePercent = { ...purchase, total: 105 };
  expect(normalizeDocument(atFivePercent, OWNER).vatDeductible).toBe(false);
  const vat = [{ taxType: 'T1', amount: 5 }];
  expect(normalizeDocument({ ...atFivePercent, taxTotals: vat }, OWNER).vatDeductible).toBe(true);
  expect(normalizeDocument({ netAmount: 1 }, '', 'Received').direction).toBe('purchase');
});

const document = {
  internalID: 'INV-7',
  totalAmount: 114,
  netAmount: 100,
  taxTotals: [{ taxType: 'T1', amount: 14 }],
};
const XML = `<ns1:Document><ns1:internalID>INV-7</ns1:internalID><ns1:netAmount>100</ns1:netAmount><totalAmount>114</totalAmount>
  <taxTotals><taxTotal><taxType>T1</taxType><amount>14.00</amount></taxTotal></taxTotals></ns1:Document>`;
const escaped = (xml: string) => xml.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
const TAX = '<taxTotal><taxType>T1</taxType><amount>900</amount></taxTotal><totalAmount>1</totalAmount>';
const FORGED = `<description>${escaped(TAX)}</description><description><![CDATA[${TAX}]]></description><!--${TAX}-->`;
test.each([
  ['a record', document],
  ['JSON', `\uFEFF${JSON.stringify(document)}`],
  ['JSON within JSON', JSON.stringify(JSON.stringify(document))],
  ['XML', XML],
  ['XML with its marks escaped', escaped(XML)],
  ['XML with amounts in a description', XML.replace('<ns1:internalID>', `${FORGED}<ns1:internalID>`)],
  ['escaped XML with the same', escaped(XML.replace('<ns1:internalID>', `${FORGED}<ns1:internalID>`))],
])('reads a full document that comes as %s', (_form, given) => {
  const read = normalizeDocument({ uuid: 'U1', document: given }, OWNER, 'Sent', undefined, {
    fromRaw: true,
  });
  expect(read).toMatchObject({
    internalId: 'INV-7',
    netAmount: 100,
    vatAmount: 14,
    totalAmount: 114,
    hydrated: true,
  });
});

test('a full document that names no more than its total leaves open how much of it is tax', () => {
  const read = (fields: object) =>
    normalizeDocument({ ...sale, ...fields }, OWNER, 'Sent', undefined, { fromRaw: true });
  expect(read({ total: 114 })).toMatchObject({ hydrated: false, needsHydrate: true });
  expect(read({ total: 114, netAmount: 114 })).toMatchObject({ hydrated: true });
  expect(read({ total: 114, status: 'Cancelled' })).toMatchObject({ hydrated: true });
});

test('a zero counts only when the full document confirms it', () => {
  const zero = { ...sale, total: 0, netAmount: 0 };
  const asked = normalizeDocument(zero, OWNER, 'Sent', undefined, { fromRaw: true });
  expect(asked).toMatchObject({ rawConfirmedZero: true, hydrated: true });
  expect(normalizeDocument(zero, OWNER)).toMatchObject({ rawConfirmedZero: false, needsHydrate: true });
  expect(normalizeDocument(undefined, OWNER)).toMatchObject({
    status: 'valid',
    needsHydrate: false,
    uuid: '',
  });
});

test.each([
  ['غير صالح', 'invalid'],
  ['صالح', 'valid'],
  ['', 'valid'],
  [{ name: 'Rejected' }, 'rejected'],
  [1, 'submitted'],
  ['something new', 'invalid'],
])('the status %j is %s', (told, status) => {
  expect(normStatus(told)).toBe(status);
});

test.each([
  [1709632800, '2024-03-05T10:00:00.000Z'],
  [1709632800000, '2024-03-05T10:00:00.000Z'],
  ['05/03/2024', '2024-03-05T00:00:00Z'],
  ['2024/3/5 10:00', '2024-03-05 10:00'],
  ['2024-03-05T10:00:00+02:00', '2024-03-05T10:00:00+02:00'],
  ['soon', 'soon'],
  [null, ''],
])('the date %j is read as "%s"', (told, date) => {
  expect(normalizeIsoDate(told)).toBe(date);
});

test.each([
  [{ address: { street: 'شارع النيل', governate: 'الجيزة', country: 'EG' } }, 'شارع النيل، الجيزة'],
  [{ country: 'EG' }, 'fallback'],
  [{ country: 'Jordan' }, 'Jordan'],
  [
    { street: 'المنصورة الجديدة', buildingNumber: '1', regionCity: 'المنصورة', governate: 'الدقهلية' },
    'المنصورة الجديدة 1، المنصورة، الدقهلية',
  ],
  [' as text ', 'as text'],
])('the address of %j', (party, line) => {
  expect(formatAddr(party, 'fallback')).toBe(line);
});

test.each([
  '15 شارع النصر، المنصورة',
  'عمارة 1، شارع 9 - المعادي',
  'القاهرة - مصر',
  'قطعة 12، المنطقة الصناعية الثالثة، العاشر من رمضان، محافظة الشرقية',
])('an address that was written in one line is read as it was written: %s', (line) => {
  const address = wholeAddress(addressIn(line, 'EG'), 'B');
  expect(formatAddr({ address }, '')).toBe(line);
  // As earlier versions kept it.
  const { street, regionCity, governate } = address;
  expect(withoutRepeats(`${street} 1، ${regionCity}، ${governate}`.slice(0, 120).trim())).toBe(line);
});

test.each([
  ['S', 'receipt'],
  ['SC', 'receipt'],
  ['Restaurant receipt', 'receipt'],
  ['r', 'credit'],
  ['RC', 'credit'],
  ['RWR', 'credit'],
])('an e-receipt of the type %s is a %s', (typeName, kind) => {
  expect(normalizeReceipt({ typeName, totalAmount: 50 }).kind).toBe(kind);
});

test('a return whose list names no type is known by its details, and by no later list taken for a sale', () => {
  const row = normalizeReceipt({ uuid: 'R1', totalAmount: 57 });
  const told = (receiptType: string) => ({
    document: JSON.stringify({ documentType: { receiptType }, netAmount: 50, totalAmount: 57 }),
  });
  const returned = withReceiptDetails(row, told('RC'));
  expect(returned).toMatchObject({ kind: 'credit', netAmount: 50, vatAmount: 7 });
  expect(mergedDocument(returned, row)).toBeNull();
  expect(withReceiptDetails(row, told('SC')).kind).toBe('receipt');
});

test.each([
  [
    { uuid: 'R1', netAmount: 0, totalAmount: 50 },
    { netAmount: 50, vatAmount: 0, kind: 'receipt', receiverType: 'P', hydrated: false, needsHydrate: true },
  ],
  [
    { netAmount: 40, totalAmount: 45.6, receiptType: 'مرتجع' },
    { vatAmount: 5.6, kind: 'credit', hydrated: true },
  ],
  [
    { buyer: { id: '987-654-321' }, status: 'Cancelled' },
    { receiverType: 'B', status: 'cancelled', needsHydrate: false },
  ],
])('the receipt %j', (row, expected) => {
  expect(normalizeReceipt(row)).toMatchObject(expected);
});
