import { describe, expect, it } from 'vitest';
import { ledgerDocument } from '../../../tests/fakes/ledger-document';
import type { WhtManualEntry } from './wht-candidates';
import { computeWhtForm41, type WhtEntryOverride } from './wht-form41';

const supplier = { direction: 'purchase', counterpartyRin: '123456789', counterpartyName: 'Nile' } as const;
const docs = [
  ledgerDocument({ ...supplier, uuid: 'A', netAmount: 10_000, whtAmount: 100, whtRate: 1 }),
  ledgerDocument({ ...supplier, uuid: 'B', netAmount: 2000, whtAmount: 60, whtRate: 3 }),
  ledgerDocument({ ...supplier, uuid: 'C', kind: 'credit', netAmount: 1000, whtAmount: 10, whtRate: 1 }),
  ledgerDocument({ ...supplier, uuid: 'D', netAmount: 5000 }),
  ledgerDocument({ ...supplier, uuid: 'E', netAmount: 5000, whtAmount: 50, status: 'cancelled' }),
  ledgerDocument({ ...supplier, uuid: 'F', netAmount: 5000, whtAmount: 50, dateIssued: '2025-04-01' }),
  ledgerDocument({ uuid: 'G', netAmount: 5000, whtAmount: 50 }),
];
const rent = {
  id: 'r',
  category: 'rent',
  amount: 10_000,
  startDate: '2025-01-15',
  frequency: 'monthly' as const,
  whtRate: 5,
  overrides: { '2025-02': { skipped: true } },
};
const typed = {
  id: '1',
  name: '',
  rin: '',
  date: '2025-03-31',
  netAmount: 250,
  rate: 2,
  wht: 99,
} as WhtManualEntry;
const report = (overrides?: Record<string, WhtEntryOverride>) =>
  computeWhtForm41(docs, [rent], '2025-Q1', [typed], overrides);

describe('the withholding return', () => {
  it('gathers purchases, expenses and typed entries of the quarter', () => {
    expect(report()).toMatchObject({
      entries: [
        {
          entryId: 'inv:A',
          source: 'eta_invoice',
          base: 10_000,
          wht: 100,
          natureCode: '2',
          natureLabel: 'التوريدات',
        },
        { entryId: 'inv:B', natureCode: '4' },
        { entryId: 'inv:C', deductType: '2', wht: 10 },
        { entryId: 'exp:r:2025-01', natureCode: '11', wht: 500 },
        { entryId: 'exp:r:2025-03' },
        { entryId: 'wht:1', editable: true, name: 'مورد', rin: '—', wht: 5, belowThreshold: true },
      ],
      rows: [
        { rin: '123456789', rate: 1, base: 9000, wht: 90, count: 2 },
        { rin: '123456789', rate: 3, base: 2000, wht: 60, count: 1 },
        { rin: '—', rate: 5, base: 20_000, wht: 1000, count: 2 },
        { rin: '—', rate: 2, base: 250, wht: 5, count: 1 },
      ],
      totalsByRate: { '1': 90, '3': 60, '5': 1000, other: 5 },
      totalBase: 31_250,
      totalWht: 1155,
      belowThresholdCount: 1,
    });
  });

  it('declares no more than was withheld from an invoice with lines that bear none', () => {
    const half = ledgerDocument({ ...supplier, uuid: 'H', netAmount: 10_000, whtAmount: 50, whtRate: 1 });
    const total = (corrections?: Record<string, WhtEntryOverride>) => {
      const { totalBase, totalWht } = computeWhtForm41([half], [], '2025-Q1', [], corrections);
      return [totalBase, totalWht];
    };
    expect([total(), total({ 'inv:H': { netAmount: 6000 } })]).toEqual([
      [5000, 50],
      [6000, 60],
    ]);
  });

  it.each([
    ['half a piastre down', 1850.5, 18.5],
    ['each of its lines', 502.5, 5.05],
  ])('takes an invoice whole that was withheld from by rounding %s', (_name, netAmount, whtAmount) => {
    const invoice = ledgerDocument({ ...supplier, uuid: 'R', netAmount, whtAmount, whtRate: 1 });
    const { totalBase, totalWht } = computeWhtForm41([invoice], [], '2025-Q1', []);
    expect([totalBase, totalWht]).toEqual([netAmount, whtAmount]);
  });

  it.each([
    ['8,000 at 1 % and 2,000 at 3 %', 10_000, 140, 1, [10_000, 1.4]],
    ['a mean that was rounded up', 10_000, 161.7, 1.62, [10_000, 1.617]],
    ['nothing that is known of its net', 0, 5, 1, [0, 1]],
    ['2 % on half of it', 10_000, 100, 2, [5000, 2]],
  ])(
    'declares no other base than was withheld from: %s',
    (_name, netAmount, whtAmount, whtRate, [base, rate]) => {
      const invoice = ledgerDocument({ ...supplier, uuid: 'M', netAmount, whtAmount, whtRate });
      const [entry] = computeWhtForm41([invoice], [], '2025-Q1', []).entries;
      expect(entry).toMatchObject({ base, wht: whtAmount, rate: expect.closeTo(rate!, 4) });
    },
  );

  it('rounds half a piastre up', () => {
    const entry = { ...typed, netAmount: 100.5, rate: 1 };
    expect(computeWhtForm41([], [], '2025-Q1', [entry]).totalWht).toBe(1.01);
  });

  it('follows the corrections of the owner', () => {
    const corrected = report({
      'inv:A': { rate: 3 },
      'inv:B': { excluded: true },
      'inv:C': { rate: 0 },
      'exp:r:2025-01': { wht: 400, rin: '987-654-321' },
    });
    expect(corrected.entries.map(({ entryId, wht, excluded }) => [entryId, wht, excluded])).toEqual([
      ['inv:A', 300, false],
      ['inv:B', 60, true],
      ['exp:r:2025-01', 400, false],
      ['exp:r:2025-03', 500, false],
      ['wht:1', 5, false],
    ]);
    expect(corrected.rows[1]).toMatchObject({ rin: '987654321', wht: 400 });
    expect(corrected.totalsByRate).toEqual({ '1': 0, '3': 300, '5': 900, other: 5 });
  });
});
