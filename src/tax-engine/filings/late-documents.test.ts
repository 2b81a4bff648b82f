import { expect, test } from 'vitest';
import { ledgerDocument } from '../../../tests/fakes/ledger-document';
import type { LedgerDocument } from '../ledger-document';
import { filedBefore } from './late-documents';

const filed = (filedAt: string) => ({ filed: true, filedAt, receiptNo: '' });
const FILINGS = {
  'vat10:2025-03': filed('2025-04-20'),
  'wht41:2025-Q1': filed('2025-04-25'),
  'annual:2025': filed('2026-05-11'),
} as const;
const PURCHASE: Partial<LedgerDocument> = { direction: 'purchase', vatAmount: 14, whtAmount: 1 };

test.each<[string, Partial<LedgerDocument>, string, string[]]>([
  ['a sale that was cancelled', { status: 'cancelled' }, '2026-05-10', ['vat10:2025-03']],
  ['a purchase that came', PURCHASE, '2026-05-10', ['vat10:2025-03', 'wht41:2025-Q1']],
  ['a purchase without VAT', { direction: 'purchase' }, '2026-05-12', ['annual:2025']],
  ['a purchase that came in time', PURCHASE, '2025-04-10', []],
  ['one that never counted', { status: 'invalid' }, '2026-05-12', []],
])('%s names the returns that were filed before', (_name, fields, day, returns) => {
  const doc = ledgerDocument({ ...fields, lateAt: Date.parse(day) });
  expect(filedBefore(doc, FILINGS)).toEqual(returns);
  expect(filedBefore({ ...doc, lateAt: undefined }, FILINGS)).toEqual([]);
});
