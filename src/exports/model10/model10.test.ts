/*
 * Checks the way from raw documents to the figures of the return: numbers, direction, dates,
 * amounts, draft rows and totals. Apart from the dates, the cases go through
 * parseInvoicesForModel10 as a whole, so they also cover how its readers work together. Whether a
 * document is a sale or a purchase is mostly set by giving it OWN or SUPPLIER as issuer.
 */
import { describe, expect, test } from 'vitest';
import type { ExporterDocument } from '../document/exporter-document';
import { formatDateDdMmYyyy } from './issue-date';
import { parseInvoicesForModel10 } from './parse-invoices';

const OWN = '100200300';
const SUPPLIER = '400500600';

/**
 * The company's id is passed with hyphens while the documents hold it without, so the cases rely
 * on both being normalized.
 */
const parse = (...docs: ExporterDocument[]) => parseInvoicesForModel10(docs, '100-200-300');
/**
 * Works only for a document that counts, as items leaves out the invalid ones.
 */
const only = (doc: ExporterDocument) => parse(doc).items[0]!;

// "77-" ends in an empty group, so the whole number is used and gives 77. Leading zeros are kept,
// Arabic digits become Latin ones, and a number without digits stays as it is.
test.each([
  ['C-245', '245'],
  ['SQ4-INV-EG-2026-318', '318'],
  ['INV-0012A', '0012'],
  ['ف-٢٤٥', '245'],
  ['77-', '77'],
  ['ABC', 'ABC'],
])('a purchase numbered %s is %s on the return', (internalId, number) => {
  expect(only({ issuerId: SUPPLIER, internalId }).invoiceNumber).toBe(number);
});

test('a sale keeps its number, but for one series', () => {
  const numbers = ['INV-2026-001', 'SQ4-INV-EG-2026-318'].map(
    (internalId) => only({ issuerId: OWN, internalId }).invoiceNumber,
  );
  expect(numbers).toEqual(['INV-2026-001', '318']);
});

// A known issuer id outweighs the stated direction, as the supplier's "sale" shows. With "Sent"
// and no issuer, the company itself is filled in as issuer.
test.each([
  ['sales', { issuerId: '100 200-300' }],
  ['sales', { direction: 'Sent', counterpartyRin: SUPPLIER }],
  ['purchases', { receiverId: OWN }],
  ['purchases', { issuerId: SUPPLIER, direction: 'sale' }],
  ['purchases', { document: { issuer: { id: SUPPLIER }, receiver: { id: OWN } } }],
])('%s: %j', (direction, doc) => expect(only(doc).direction).toBe(direction));

// A bare date is parsed as UTC, so the result does not depend on the time zone of the machine.
test.each([
  ['2026-01-31T23:30:00Z', '31.01.2026'],
  ['2026-01-31T23:30:00+02:00', '31.01.2026'],
  ['2026-02-01', '01.02.2026'],
  ['15.01.2026', '15.01.2026'],
  ['قريباً', 'قريباً'],
])('the draft writes the date %s as %s', (date, text) => expect(formatDateDdMmYyyy(date)).toBe(text));

describe('amounts', () => {
  const line = { netTotal: 100, taxableItems: [{ taxType: 'T1', rate: 14, amount: 14 }] };
  // The expected figures are net, VAT, withheld, total and rate. In the last case the line and the
  // totals both tell a VAT of 14, and it must stay 14, not 28.
  test.each([
    ['a header alone', { netAmount: 1000, vatAmount: 140, whtAmount: 10 }, [1000, 140, 10, 1130, 14]],
    ['another rate', { netAmount: 1000, vatAmount: 100 }, [1000, 100, 0, 1100, 0]],
    ['lines alone', { document: { invoiceLines: [line, line] } }, [200, 28, 0, 228, 14]],
    [
      'lines and totals, counted once',
      { document: { invoiceLines: [line] }, taxTotals: [{ taxType: 'T1', amount: 14 }] },
      [100, 14, 0, 114, 14],
    ],
  ])('%s', (_, doc, amounts) => {
    const { netAmount, taxAmount, t4Amount, total, taxRate } = only({ issuerId: OWN, ...doc });
    expect([netAmount, taxAmount, t4Amount, total, taxRate]).toEqual(amounts);
  });
});

describe('the rows of the return', () => {
  // The lines come to 299.99 and 27.99, a little off the header's 300 and 28. The expected rows
  // add up to the header. The entry in taxTotals names no type, yet its 28 has to count as VAT.
  const mixed = {
    netAmount: 300,
    vatAmount: 28,
    taxTotals: [{ amount: 28 }],
    lines: [
      { net: 200, rate: 14, tax: 27.99 },
      { net: 99.99, rate: 0, tax: 0 },
    ],
  };
  const plain = { netAmount: 100, vatAmount: 14 };
  const exempt = { netAmount: 100 };
  // Each case expects the rows of the document as a sale first, then as a purchase. A row reads
  // StatTyp, CommTyp, net, VAT, total.
  test.each<[string, ExporterDocument, string[]]>([
    ['an invoice', plain, ['3 1 100 14 114', '1 3 100 14 114']],
    ['an exempt invoice', exempt, ['3 7 100 0 100', '1 7 100 0 100']],
    ['a credit note', { ...plain, typeName: 'c' }, ['5 1 100 14 114', '5 3 100 14 114']],
    ['a debit note', { ...plain, typeName: 'd' }, ['3 1 100 14 114', '1 3 100 14 114']],
    ['an export', { ...exempt, typeName: 'ei' }, ['4 2 100 0 100', '1 7 100 0 100']],
    ['two rates', mixed, ['3 1 200 28 228 | 3 7 100 0 100', '1 3 200 28 228 | 1 7 100 0 100']],
    [
      'a credit note of two rates',
      { ...mixed, typeName: 'c' },
      ['5 1 200 28 228 | 5 7 100 0 100', '5 3 200 28 228 | 5 7 100 0 100'],
    ],
    [
      'a debit note of two rates',
      { ...mixed, typeName: 'd' },
      ['3 1 200 28 228 | 3 7 100 0 100', '1 3 200 28 228 | 1 7 100 0 100'],
    ],
  ])('%s', (_, doc, rows) => {
    // The issuer is spread last, so the same document is parsed once for each side.
    const { salesRows, purchaseRows } = parse({ ...doc, issuerId: OWN }, { ...doc, issuerId: SUPPLIER });
    const written = [salesRows, purchaseRows].map((list) =>
      list
        .map((row) => [row.StatTyp, row.CommTyp, row.netAmount, row.taxAmount, row.total].join(' '))
        .join(' | '),
    );
    expect(written).toEqual(rows);
  });
});

// Sales net is 1000 - 100 + 1000 = 1900 and sales VAT 140 - 14 = 126. The cancelled sale adds to
// neither.
test('credit notes lower the totals, and what does not count stays out of them', () => {
  const sale = { issuerId: OWN, netAmount: 1000, vatAmount: 140 };
  const { items, cancelled, totals } = parse(
    sale,
    { ...sale, typeName: 'c', netAmount: 100, vatAmount: 14 },
    { ...sale, status: 'Cancelled' },
    { ...sale, typeName: 'ei', vatAmount: 0 },
    { ...sale, issuerId: SUPPLIER },
  );
  expect([items.length, cancelled.length]).toEqual([4, 1]);
  expect(totals).toMatchObject({
    ...{ salesNet: 1900, salesVat: 126, salesCreditNet: 100, salesCreditVat: 14, salesExportsNet: 1000 },
    ...{ purchasesNet: 1000, purchasesDeductibleVat: 140, validCount: 4, cancelledCount: 1 },
  });
});
