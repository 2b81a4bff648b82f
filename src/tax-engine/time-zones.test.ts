import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ledgerDocument } from '../../tests/fakes/ledger-document';
import * as engine from './tax-engine';

/** In Cairo the new year has begun; in UTC it is the last evening, in Los Angeles the day of it. */
const now = new Date('2025-12-31T22:30:00Z');

beforeEach(() => void vi.useFakeTimers({ now }));
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

function results(zone: string) {
  vi.stubEnv('TZ', zone);
  const docs = engine.mergeLedgerDocs(
    [
      ledgerDocument({
        uuid: 'A',
        dateIssued: '2025-12-31T22:15:00Z',
        netAmount: 1000,
        vatAmount: 140,
        whtAmount: 10,
      }),
      ledgerDocument({ uuid: 'B', dateIssued: '2025-12-29', netAmount: 70, internalId: '7' }),
    ],
    [
      {
        ...engine.normalizeManualDocument({ id: 'C', unitPrice: 50, internalId: '7' }),
        signingRequestedAt: +now,
      },
      engine.normalizeManualDocument({ id: 'D', direction: 'purchase', unitPrice: 300, whtRate: 1 }),
    ],
  );
  const expenses = [
    { id: 'e', amount: 10, startDate: '2025-11-01', frequency: 'weekly' as const, whtRate: 3 },
  ];
  const assets = [{ id: 'a', name: '', category: 'computers', cost: 900, purchaseDate: '2025-01-01' }];
  const year = { year: 2025, now, assets };
  const summary = engine.computePeriodSummary(docs, expenses, null, 'year:2025', { now, assets });
  return {
    onEveryClock: [
      docs,
      engine.expandExpensesForRange(expenses, '2025-01', '2026-12', { now }),
      engine.computeAnnualFilingsTracker(docs, expenses, null, [], year),
      engine.computeTrialBalance(docs, expenses, null, assets, [], year),
      engine.computePartyStatements(docs, []),
      engine.upcomingTaxDeadlines(now, { hasEmployees: true }),
      { ...summary, isRunning: null, range: { ...summary.range, monthKey: '' } },
    ],
    onItsOwn: [
      engine.resolvePeriodRange('this_month', now).fromYm,
      engine.forecastUpcomingExpenses(expenses, now).fromYm,
      engine.computeDepreciationSchedule(assets).year,
    ],
  };
}

it('the books are the same on every clock; only the current month and year follow the device', () => {
  const [cairo, utc, losAngeles] = ['Africa/Cairo', 'UTC', 'America/Los_Angeles'].map(results) as [
    ReturnType<typeof results>,
    ReturnType<typeof results>,
    ReturnType<typeof results>,
  ];
  expect(cairo.onEveryClock).toEqual(utc.onEveryClock);
  expect(losAngeles.onEveryClock).toEqual(utc.onEveryClock);
  expect(cairo.onItsOwn).toEqual(['2026-01', '2026-02', '2026']);
  expect(utc.onItsOwn).toEqual(['2025-12', '2026-01', '2025']);
  expect(losAngeles.onItsOwn).toEqual(utc.onItsOwn);
});
