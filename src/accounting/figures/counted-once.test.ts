import 'fake-indexeddb/auto';
import { expect, test } from 'vitest';
import { ledgerDocument } from '../../../tests/fakes/ledger-document';
import type { FixedAsset } from '../../tax-engine/depreciation';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { normalizeManualDocument } from '../../tax-engine/manual-document';
import { compareText } from '../../tax-engine/reading';
import { prefsOf } from '../preferences';
import type { CompanyBooks } from '../records';
import { openBooks } from '../thread/open-books';
import { annualReturn } from './annual-return';
import { form41Figures } from './form41';
import { overviewFigures } from './overview';
import { uploadSheets } from './upload-sheets';
import { vatSummaryFile } from './vat-files';
import { alikeOnPortal } from './written-twice';

const booksOf = (docs: readonly LedgerDocument[], records: object) =>
  openBooks('310000001', docs, {
    ...{ manualDocs: [], expenses: [], assets: [], payments: [], whtEntries: [], employees: [] },
    ...{ filings: {}, prefs: prefsOf({}), sapSnapshot: null, ...records },
  } as unknown as CompanyBooks);

const purchase = (uuid: string, netAmount: number, fields: Partial<LedgerDocument> = {}) =>
  ledgerDocument({
    ...{ uuid, internalId: uuid, direction: 'purchase', dateIssued: '2025-03-10', netAmount },
    ...{ vatAmount: netAmount * 0.14, vatDeductible: true, ...fields },
  });
const machine = (fields: Partial<FixedAsset> = {}): FixedAsset => ({
  ...{ id: 'm', name: 'ماكينة', category: 'machinery', cost: 400_000, purchaseDate: '2025-03-12' },
  ...{ invoiceUuid: 'M', ...fields },
});

test.each<[string, LedgerDocument[], FixedAsset[], number, number]>([
  ['alone on its invoice', [purchase('M', 400_000)], [machine()], 0, 0],
  ['beside other lines', [purchase('M', 450_000)], [machine()], 50_000, 0],
  ['dearer than its invoice', [purchase('M', 380_000), purchase('P', 70_000)], [machine()], 70_000, 20_000],
  [
    'with another on the same invoice',
    [purchase('M', 500_000)],
    [machine(), machine({ id: 'n', cost: 90_000 })],
    ...([10_000, 0] as const),
  ],
  ['whose invoice was cancelled', [purchase('M', 400_000, { status: 'cancelled' })], [machine()], 0, 400_000],
  [
    'of nobody knows which invoice',
    [purchase('M', 400_000)],
    [machine({ invoiceUuid: '' })],
    400_000,
    400_000,
  ],
])('a machine %s counts once', (_name, docs, assets, purchases, fromCapital) => {
  const books = booksOf(docs, { assets });
  const year = annualReturn(books, '2025');
  expect(year.portalPurchases).toBe(purchases);
  const { profit } = overviewFigures(books, { period: { preset: 'year:2025', fromYm: '', toYm: '' } });
  expect(profit).toBe(year.booksNetProfit);

  const cost = assets.reduce((total, asset) => total + asset.cost, 0);
  const balances = (fromYm: string, toYm: string) => {
    const { accounts, balanced } = books.trialBalance({ fromYm, toYm });
    expect(balanced).toBe(true);
    return ['1501', '3101', '5101'].map(
      (wanted) => accounts.find(({ code }) => code === wanted)?.balance ?? 0,
    );
  };
  expect(balances('2025-01', '2025-12')).toEqual([cost, -fromCapital || 0, purchases]);
  expect(balances('2026-01', '2026-12')).toEqual([cost, -cost, 0]);
  expect(books.vatSeries('2025').periods[2]!.inputVat).toBeCloseTo(
    docs.reduce((total, { status, vatAmount }) => total + (status === 'valid' ? vatAmount : 0), 0),
  );
});

test('an asset is asked about while a purchase of its day or amount may have brought it', () => {
  const asked = (docs: LedgerDocument[], fields: Partial<FixedAsset> = {}) =>
    annualReturn(
      booksOf(docs, { assets: [machine({ invoiceUuid: undefined, ...fields })] }),
      '2025',
    ).assets.map(({ chosen, offers }) => [chosen, ...offers.map(({ uuid }) => uuid)]);
  const near = purchase('NEAR', 420_000, { dateIssued: '2025-04-20' });
  const larger = purchase('LARGER', 900_000, { dateIssued: '2025-04-20' });
  expect(
    asked([larger, purchase('SMALL', 50_000), purchase('OLD', 400_000, { dateIssued: '2025-11-01' })]),
  ).toEqual([]);
  expect(asked([larger, near])).toEqual([['', 'NEAR', 'LARGER']]);
  expect(asked([purchase('MIXED', 900_000, { dateIssued: '2025-03-12' })])).toEqual([['', 'MIXED']]);
  expect(asked([larger, near], { otherInvoices: ['NEAR'] })).toEqual([['none', 'NEAR', 'LARGER']]);
  const late = purchase('LATE', 400_000);
  expect(asked([near, late], { otherInvoices: ['NEAR'] })).toEqual([['', 'LATE', 'NEAR']]);
  expect(asked([near, late], { invoiceUuid: 'LATE' })).toEqual([['LATE', 'LATE', 'NEAR']]);
  const cancelled = purchase('M', 400_000, { status: 'cancelled' });
  expect(asked([cancelled], { invoiceUuid: 'M' })).toEqual([['']]);
});

test("what was tied to a written purchase is tied to the portal's that takes its place", () => {
  const written = {
    ...normalizeManualDocument({
      ...{ id: 'man-1', direction: 'purchase', internalId: 'M', dateIssued: '2025-03-10' },
      ...{ counterpartyName: 'دلتا', unitPrice: 400_000 },
    }),
    portalUuid: 'M',
  };
  const paid = { id: 'p', side: 'supplier', partyKey: 'دلتا', amount: 56_000, date: '2025-03-11', note: '' };
  const supplier = { counterpartyName: 'شركة دلتا للآلات', counterpartyRin: '204118736' };
  const books = booksOf([purchase('M', 400_000, supplier)], {
    ...{ manualDocs: [written], assets: [machine({ invoiceUuid: 'man-1' })], payments: [paid] },
  });
  const { portalPurchases, assets } = annualReturn(books, '2025');
  expect([portalPurchases, ...assets.map(({ chosen }) => chosen)]).toEqual([0, 'M']);
  expect(books.statements({ isAll: true }).suppliers).toMatchObject([
    { totalPaid: 56_000, balance: 400_000 },
  ]);
});

test('files say which of their documents may be there twice', () => {
  const written = normalizeManualDocument({
    ...{ id: 'man-1', direction: 'purchase', internalId: 'PUR-1', dateIssued: '2025-03-10', unitPrice: 1000 },
  });
  const textOf = (docs: LedgerDocument[], period: string) =>
    String(vatSummaryFile(booksOf(docs, { manualDocs: [written] }), { period, credit: null }).content);
  const same = purchase('P', 1000);
  expect(textOf([same], '2025-03')).toContain('مستندات مكتوبة قد تكون مكررة مع البوابة (1)، بإجمالي,1140');
  expect(textOf([same], '2025-04')).not.toContain('مكررة');
  expect(textOf([purchase('P', 900)], '2025-03')).not.toContain('مكررة');
});

test.each([
  ['takes one of them', '', 1],
  ['holds both if the other is for a company', '204118736', 2],
])(
  'beside the portal’s sale with the number of a written one the sheet %s',
  async (_, counterpartyRin, sales) => {
    const sold = { internalId: '48', dateIssued: '2025-03-10' };
    const read = ledgerDocument({ ...sold, uuid: 'A48', counterpartyRin, netAmount: 100, vatAmount: 14 });
    const written = normalizeManualDocument({ ...sold, id: 'man-1', unitPrice: 100 });
    const books = booksOf([read], { manualDocs: [written], addrOverrides: {}, sapOverrides: {} });
    const choice = { period: '2025-03', dateFormat: 'DD.MM.YYYY', includeTechHeader: false } as const;
    const { counts, rows, warnings } = await uploadSheets(books, choice);
    expect(counts).toMatchObject({ sales, errors: 0 });
    expect(rows.sales[0]!.uuid).toBe('A48');
    // Nothing is to be declared by hand that the portal may have.
    expect(warnings.filter(({ msg }) => msg.includes('هما نفس المستند'))).toHaveLength(2 - sales);
  },
);

test('what is withheld of a rent and of its invoice is asked about on Form 41, and of no other', () => {
  const rent = (id: string, amount: number, overrides: object = {}) => ({
    ...{ id, category: 'rent', description: id, amount, frequency: 'once', startDate: '2025-03-01' },
    ...{ whtRate: 5, supplierRin: '529638014', overrides },
  });
  const withheld = { vatAmount: 0, counterpartyRin: '529638014', whtRate: 5 };
  const docs = [
    purchase('both', 10_000, { ...withheld, whtAmount: 500 }),
    purchase('not withheld', 20_000, withheld),
    purchase('left out', 30_000, { ...withheld, whtAmount: 1500 }),
  ];
  const left = { '2025-03': { skipped: true, invoiceUuid: 'left out' } };
  const expenses = [rent('a', 10_000), rent('b', 20_000), rent('c', 30_000, left), rent('d', 40_000)];
  const asked = (whtOverrides: object) =>
    form41Figures(booksOf(docs, { expenses, whtOverrides }), '2025-Q1').invoiced.map(
      ({ payment, isOpen }) => `${payment.expenseId} ${isOpen ? 'open' : 'settled'}`,
    );
  expect(asked({})).toEqual(['a open', 'c settled']);
  // He has taken the one out of the return himself.
  expect(asked({ 'inv:both': { excluded: true } })).toEqual(['c settled']);
});

test('one answer settles all equal sales, also those that would be asked about next', () => {
  const sold = { dateIssued: '2025-03-10', netAmount: 100, vatAmount: 14 };
  const read = ['1', '2'].map((internalId) =>
    ledgerDocument({ ...sold, uuid: `A${internalId}`, internalId }),
  );
  const written = ['3', '2', '1'].map((internalId) =>
    normalizeManualDocument({
      id: `man-${internalId}`,
      internalId,
      dateIssued: '2025-03-10',
      unitPrice: 100,
    }),
  );
  const answered = (isOne: boolean) => {
    const alike = new Map(alikeOnPortal(booksOf(read, { manualDocs: written }), { isOne }));
    const manualDocs = written.map((doc) => {
      const uuids = alike.get(doc.uuid);
      return isOne ? { ...doc, portalUuid: uuids?.[0] } : { ...doc, otherUuids: uuids };
    });
    const { docs, twins } = booksOf(read, { manualDocs });
    expect(twins.some(({ isOpen }) => isOpen)).toBe(false);
    return docs.map(({ uuid }) => uuid).sort(compareText);
  };
  expect(answered(true)).toEqual(['A1', 'A2', 'man-3']);
  expect(answered(false)).toEqual(['A1', 'A2', 'man-1', 'man-2', 'man-3']);
});

test.each(['204118736', ''])('finds a sale whose typed number the portal gave to the next one: %s', (rin) => {
  const buyer = { counterpartyRin: rin };
  const sold = { ...buyer, netAmount: 100, vatAmount: 14 };
  const read = [
    ledgerDocument({ ...sold, uuid: 'A47', internalId: '47', dateIssued: '2025-04-30' }),
    ledgerDocument({ ...sold, uuid: 'A48', internalId: '48', dateIssued: '2025-05-02' }),
  ];
  const sale = { ...buyer, id: 'man-1', internalId: '48', dateIssued: '2025-04-30', unitPrice: 100 };
  const written = normalizeManualDocument(sale);
  const [denied] = alikeOnPortal(booksOf(read, { manualDocs: [written] }), { uuid: 'man-1', isOne: false });
  expect(denied).toEqual(['man-1', ['A48']]);
  const answered = { ...written, portalUuid: '', otherUuids: denied![1] };
  const { twins } = booksOf(read, { manualDocs: [answered] });
  expect(twins).toMatchObject([{ portal: { uuid: 'A47' }, isOpen: true }]);
});
