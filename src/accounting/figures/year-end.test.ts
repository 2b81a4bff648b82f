import { expect, test } from 'vitest';
import { ledgerDocument } from '../../../tests/fakes/ledger-document';
import { prefsOf } from '../preferences';
import type { ChosenPeriod, CompanyBooks } from '../records';
import { openBooks } from '../thread/open-books';
import { annualReturn } from './annual-return';
import { overviewFigures } from './overview';
import { type PartyFilter, partyFigures } from './parties';

const books = (docs: Parameters<typeof openBooks>[1], records: object) =>
  openBooks('310000001', docs, {
    ...{ manualDocs: [], expenses: [], assets: [], payments: [], whtEntries: [], employees: [] },
    ...{ filings: {}, prefs: prefsOf({}), sapSnapshot: null, ...records },
  } as unknown as CompanyBooks);

const YEAR: ChosenPeriod = { preset: 'year:2025', fromYm: '', toYm: '' };
const sale = (counterpartyName: string, netAmount: number, paidAmount: number, dateIssued = '2025-03-10') =>
  ledgerDocument({ uuid: counterpartyName, counterpartyName, netAmount, paidAmount, dateIssued });

test.each<[string, Partial<PartyFilter>, string[], number, string[]]>([
  ['the period', {}, ['مدين', 'قرش', 'مسدد', 'زائد'], 50.01, ['قديم', 'مدين']],
  ['everything', { scope: 'all' }, ['قديم', 'مدين', 'قرش', 'مسدد', 'زائد'], 950.01, ['قديم', 'مدين']],
  ['open balances', { balance: 'open' }, ['مدين', 'قرش'], 50.01, ['قديم', 'مدين']],
  ['settled ones', { balance: 'settled' }, ['مسدد', 'زائد'], 0, ['قديم', 'مدين']],
  ['a name', { q: ' مدين' }, ['مدين'], 50, ['مدين']],
  [
    'suppliers, with the customers still counted',
    { side: 'supplier' },
    ['مدين', 'قرش', 'مسدد', 'زائد'],
    50.01,
    [],
  ],
])('statements of %s', (_name, filter, names, owedAmount, payers) => {
  const docs = [
    sale('مدين', 400, 300),
    sale('قرش', 100, 99.99),
    sale('مسدد', 90, 90),
    sale('زائد', 80, 200),
    sale('قديم', 1000, 0, '2024-03-10'),
  ];
  const payments = [
    { id: '1', side: 'customer', partyKey: 'قديم', amount: 100, date: '', note: '' },
    { id: '2', side: 'customer', partyKey: 'مدين', amount: 50, date: '2025-04-01', note: '' },
    { id: '3', side: 'customer', partyKey: 'مدين', amount: 0, date: '2025-04-01', note: '' },
  ];
  const all: PartyFilter = { scope: 'period', side: 'all', balance: 'all', q: '' };
  const found = partyFigures(books(docs, { payments }), { ...all, ...filter, period: YEAR });
  expect(found.customers.rows.map(({ name }) => name)).toEqual(names);
  expect(found.customers.owed).toBe(owedAmount);
  expect(found.payments.map(({ name }) => name)).toEqual(payers);
});

test('a filed return stands with what was paid for it until the end of May', () => {
  const paid = (invoiceDate: string, absAmount: number, group = 'annual') => ({
    invoiceDate,
    absAmount,
    group,
  });
  const sapSnapshot = {
    calibration: { annualHistory: [{ year: '2025', bundleId: '7' }] },
    paymentLedger: {
      actualPayments: [
        paid('2026-06-01', 5),
        paid('2026-05-31', 70.1),
        paid('2026-01-02', 30.2),
        paid('2026-03-01', 9, 'vat10'),
      ],
    },
  };
  const { filed } = annualReturn(books([], { sapSnapshot }), '2025');
  expect(filed).toMatchObject({ bundleId: '7', paid: 100.3, payments: [{ amount: 70.1 }, { amount: 30.2 }] });
  expect(annualReturn(books([], { sapSnapshot }), '2024').filed).toBeNull();
});

test('the overview shows the latest returns, whatever their kind', () => {
  const docs = Array.from({ length: 12 }, (_, month) =>
    ledgerDocument({
      ...{
        uuid: `P${month}`,
        direction: 'purchase',
        dateIssued: `2025-${String(month + 1).padStart(2, '0')}-05`,
      },
      ...{ netAmount: 1000, whtAmount: 10, whtRate: 1, vatDeductible: true },
    }),
  );
  const { returns } = overviewFigures(books(docs, {}), { period: YEAR });
  expect(returns.map(({ id }) => id)).toEqual([
    ...['vat10:2025-10', 'vat10:2025-11', 'vat10:2025-12', 'wht41:2025-Q4', 'annual:2025'],
  ]);
});
