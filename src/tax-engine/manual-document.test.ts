import { describe, expect, it } from 'vitest';
import type { ManualDocumentDraft } from './ledger-document';
import { normalizeManualDocument } from './manual-document';

const oneLine = (line: object, draft: ManualDocumentDraft = {}) =>
  normalizeManualDocument({ ...draft, lines: [{ qty: 1, ...line }] });

describe('a manual document', () => {
  it.each([
    ['price with VAT', { unitPrice: 1000 }, { priceMode: 'inclusive' }, [877.19, 122.81, 0, 0, 1000]],
    ['VAT on top', { unitPrice: 1000 }, {}, [1000, 140, 0, 0, 1140]],
    [
      'price with table tax',
      { unitPrice: 110, taxType: 't2', rate: 10 },
      { priceMode: 'inclusive' },
      [100, 0, 10, 0, 110],
    ],
    ['fixed table tax', { qty: 3, unitPrice: 10, taxType: 'T3', fixedTax: 7 }, {}, [30, 0, 7, 0, 37]],
    [
      'no tax, priced inclusive',
      { unitPrice: 50, subType: 'V003', rate: 0 },
      { priceMode: 'inclusive' },
      [50, 0, 0, 0, 50],
    ],
    [
      'dollars',
      { qty: 3, unitPrice: 33.3333 },
      { currency: 'usd ', fxRate: 50.5 },
      [5049.99, 707, 0, 0, 5756.99],
    ],
    ['withholding', { unitPrice: 10000, whtRate: 1 }, {}, [10000, 1400, 0, 100, 11300]],
    ['a discount above the price', { unitPrice: 10, disc: 12 }, {}, [0, 0, 0, 0, 0]],
    ['no quantity and a negative price', { qty: 0, unitPrice: -5 }, {}, [0, 0, 0, 0, 0]],
  ])('with %s', (_, line, draft, expected) => {
    const { netAmount, vatAmount, scheduleTax, whtAmount, totalAmount } = oneLine(line, draft);
    expect([netAmount, vatAmount, scheduleTax, whtAmount, totalAmount]).toEqual(expected);
  });

  it('adds up lines in pounds and in its own currency', () => {
    const doc = normalizeManualDocument({
      currency: 'EUR',
      fxRate: 54.37,
      lines: [
        { qty: 3, unitPrice: 1.005, whtRate: 3 },
        { qty: 1, unitPrice: 19.99, disc: 0.5, subType: 'V001', rate: 0 },
      ],
    });
    expect(doc).toMatchObject({
      totalSales: 1250.79,
      totalDiscount: 27.19,
      netAmount: 1223.6,
      vatAmount: 22.95,
      whtAmount: 4.92,
      totalAmount: 1241.63,
      foreignNetAmount: 22.51,
      foreignTotalAmount: 22.84,
      whtRate: 3,
      whtNatureCode: '4',
      isExport: true,
      isMixed: true,
      taxSubTypes: ['V001', 'V009'],
    });
    expect(doc.lines.map(({ taxType, subType, tax }) => [taxType, subType, tax])).toEqual([
      ['T1', 'V009', 22.95],
      ['T4', 'W004', 4.92],
      ['T1', 'V001', 0],
    ]);
  });

  it.each([
    [{ currency: 'EGP', fxRate: 50 }, 1],
    [{ currency: 'USD', fxRate: 0 }, 1],
    [{ currency: 'USD', fxRate: -5 }, 0.0001],
  ])('in %j has the exchange rate %d', (draft, fxRate) => {
    expect(normalizeManualDocument(draft).fxRate).toBe(fxRate);
  });

  it.each([
    ['a customs release', { kind: 'customs' }, true],
    ['a registered supplier', { counterpartyRin: '123-456-789' }, true],
    ['a number typed in Arabic', { counterpartyRin: '١٢٣٤٥٦٧٨٩' }, true],
    ['an unregistered supplier', {}, false],
    ['a receipt', { kind: 'receipt', counterpartyRin: '123456789' }, false],
    ["the owner's own choice", { counterpartyRin: '123456789', vatDeductible: false }, false],
    ['a sale', { direction: 'sale', vatDeductible: true }, false],
  ])('decides on deductible VAT by %s', (_, draft, deductible) => {
    expect(normalizeManualDocument({ direction: 'purchase', ...draft }).vatDeductible).toBe(deductible);
  });

  it.each([
    ['paid', 5, 114],
    ['partial', 50.005, 50.01],
    ['partial', 500, 114],
    ['partial', -5, 0],
    ['later', 50, 0],
  ])('that is %s with %d typed holds %d as paid', (paymentStatus, paidAmount, expected) => {
    expect(oneLine({ unitPrice: 100 }, { paymentStatus, paidAmount }).paidAmount).toBe(expected);
  });

  it('is complete even when nothing usable was entered', () => {
    const doc = normalizeManualDocument(null as unknown as ManualDocumentDraft);
    expect(doc).toMatchObject({
      direction: 'sale',
      kind: 'invoice',
      status: 'valid',
      dateIssued: new Date().toISOString().slice(0, 10),
      counterpartyName: 'مستهلك نهائي',
      receiverType: 'P',
      missingAddress: true,
      totalAmount: 0,
      lines: [{ desc: 'مبيعات', unit: 'وحدة', qty: 1 }],
    });
    expect(doc.internalId).toBe(`MAN-${doc.dateIssued.replaceAll('-', '')}-${doc.id.slice(-4)}`);
  });
});
