/*
 * Checks how a document is read: whether it counts, which lines it has, which analysis sheet it
 * belongs to and what it comes to. The small builders below write portal bodies as JSON text,
 * which the line, sheet and amount tests share.
 */
import { describe, expect, test } from 'vitest';
import { extractDocLines, sheetOf } from './lines';
import { summarizeDocMetrics } from './metrics';
import { isValidDocumentStatus } from './status';

// The first status that is not blank decides, so "Cancelled" wins over a later "Valid". Failed
// portal checks overrule a valid status, while a step without a status does no harm.
test.each([
  [{}, true],
  [{ status: ' ', documentStatusEN: 'Valid' }, true],
  [{ status: 'VALID ' }, true],
  [{ status: 2 }, true],
  [{ status: 'صالح' }, true],
  [{ status: 'Submitted' }, false],
  [{ status: 'Cancelled', documentStatusEN: 'Valid' }, false],
  [{ status: 'Valid', validationResults: { status: 'Invalid' } }, false],
  [{ status: 'Valid', validationResults: { validationSteps: [{}, { status: 'invalid' }] } }, false],
])('%j counts: %s', (doc, valid) => expect(isValidDocumentStatus(doc)).toBe(valid));

const vat = (rate: number, subType = 'V009') => ({ taxType: 't1', subType, rate, amount: rate * 10 });
const withheld = { taxType: 'T4', subType: 'w002', rate: 1, amount: 10 };
const body = (...lines: object[][]) => ({
  document: ` ${JSON.stringify({
    invoiceLines: lines.map((taxableItems) => ({ netTotal: 1000, total: 1140, taxableItems })),
  })}`,
});

test('a line of the portal is read once for each of its taxes', () => {
  // The empty `lines` gives way to the portal's body. The first line's net of 1000 comes twice,
  // once for each tax, so adding up these rows would count it double.
  const lines = extractDocLines({ lines: [], ...body([vat(14), withheld], []) });
  expect(lines.map(({ taxType, subType, rate, tax, net }) => [taxType, subType, rate, tax, net])).toEqual([
    ['T1', 'V009', 14, 140, 1000],
    ['T4', 'W002', 1, 10, 1000],
    ['T1', '', 0, 0, 1000],
  ]);
  expect(extractDocLines({ document: '[{"invoiceLines":[{}]}]' })).toEqual([]);
});

// The order of the checks shows here: a credit note with a T4 line stays on credit, and T4 goes
// before V001.
test.each([
  ['credit', { typeName: 'C', ...body([withheld]) }],
  ['t1', { typeName: 'ec', ...body([vat(14)], [vat(5)]) }],
  ['t4', body([withheld], [vat(0, 'V001')])],
  ['exports', body([vat(0, 'v001')], [vat(14)])],
  ['mixed', body([vat(14)], [vat(0)])],
])('the analysis sheet %s', (sheet, doc) => expect(sheetOf(doc)).toBe(sheet));

describe('a document comes to', () => {
  const lines = [
    { net: 500, rate: 14, tax: 70, subType: 'v009' },
    { net: 500, rate: 14 },
    { net: 1000, rate: 1, tax: 10, taxType: 'T4', subType: 'W002' },
  ];
  // Without a `taxAmount`, the second line's missing tax is worked out as 500 × 14% = 70, which
  // makes 140 with the first. Where tax totals exist, the taxes of the lines are not added.
  test.each([
    ['its own VAT', { netAmount: 1000, taxAmount: 140, lines }, [1000, 140, 10, 1130]],
    ['the VAT of its lines', { netAmount: 1000, total: 1130, lines }, [1000, 140, 10, 1130]],
    [
      'its tax totals',
      { ...body([vat(14)]), taxTotals: [{ amount: 139.999 }, { taxType: 'T4', amount: 5 }] },
      [1000, 140, 5, 1135],
    ],
  ])('%s', (_, doc, amounts) => {
    const { net, vat: tax, t4, total } = summarizeDocMetrics(doc);
    expect([net, tax, t4, total]).toEqual(amounts);
  });
  test('its tax subtypes', () => expect(summarizeDocMetrics({ lines }).subTypes).toBe('V009, W002'));
});
