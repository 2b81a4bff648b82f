/*
 * Checks which registered payments are paired with a purchase invoice and whether the owner still
 * has to be asked about the pair. Each case lists expenses and documents, and each pair found is
 * written as one short text: expense, month, invoice, then "left out" and "asked" where they
 * apply. An empty list means that nothing was paired.
 */
import { expect, test } from 'vitest';
import { ledgerDocument } from '../../../tests/fakes/ledger-document';
import type { LedgerDocument } from '../ledger-document';
import type { ExpenseRecord } from './expense-definition';
import { invoicedExpenses } from './invoiced-expenses';

const rent = (fields: ExpenseRecord = {}): ExpenseRecord => ({
  ...{ id: 'rent', amount: 10_000, startDate: '2025-01-05', frequency: 'monthly', ...fields },
});
/**
 * The given fields come last and so replace the defaults.
 */
const invoice = (uuid: string, fields: Partial<LedgerDocument> = {}) =>
  ledgerDocument({
    ...{ uuid, direction: 'purchase', dateIssued: '2025-02-20', netAmount: 10_000, vatAmount: 1400 },
    ...{ counterpartyRin: '300400500', ...fields },
  });
/**
 * Without an invoice the month is merely skipped, which raises no question.
 */
const leftOut = (invoiceUuid?: string) => ({ overrides: { '2025-02': { skipped: true, invoiceUuid } } });

// The quarterly case has a monthly share of 10,000, equal to the invoice, and still finds nothing
// because shares are excluded. With two offices the one with the matching supplier gets the
// invoice, though it is listed second.
test.each<[string, ExpenseRecord[], LedgerDocument[], string[]]>([
  ['the same net amount', [rent()], [invoice('A')], ['rent 2025-02 A asked']],
  [
    'the same total',
    [rent({ amount: 11_400 })],
    [invoice('A', { whtAmount: 500 })],
    ['rent 2025-02 A asked'],
  ],
  ['the same supplier', [rent({ supplierRin: '300400500' })], [invoice('A')], ['rent 2025-02 A asked']],
  ['another supplier', [rent({ supplierRin: '999999999' })], [invoice('A')], []],
  ['another amount', [rent()], [invoice('A', { netAmount: 10_000.01 })], []],
  ['a credit note', [rent()], [invoice('A', { kind: 'credit' })], []],
  ['a cancelled invoice', [rent()], [invoice('A', { status: 'cancelled' })], []],
  [
    'its share of a longer payment',
    [rent({ amount: 30_000, frequency: 'quarterly', recognitionMode: 'accrual' })],
    [invoice('A')],
    [],
  ],
  [
    'one invoice for two offices',
    [rent(), rent({ id: 'owner', supplierRin: '300400500' })],
    [invoice('A')],
    ['owner 2025-02 A asked'],
  ],
  [
    'an invoice that another payment was left out for',
    [rent(), rent({ id: 'second', ...leftOut('A') })],
    [invoice('A')],
    ['second 2025-02 A left out'],
  ],
  [
    'an invoice that its owner calls another expense',
    [rent({ overrides: { '2025-02': { skipped: false, invoiceUuid: 'A' } } })],
    [invoice('A')],
    ['rent 2025-02 A'],
  ],
  ['an invoice cancelled since', [rent(leftOut('A'))], [], ['rent 2025-02 none left out asked']],
  ['a month that was skipped for no invoice', [rent(leftOut())], [], []],
])('a registered payment beside %s', (_name, expenses, docs, expected) => {
  // The whole year is searched, so a pair in a month other than February would show up as well.
  const found = invoicedExpenses(docs, expenses, '2025-01', '2025-12').map(
    ({ payment, invoice, isLeftOut, isOpen }) =>
      [
        payment.expenseId,
        payment.monthKey,
        invoice?.uuid ?? 'none',
        isLeftOut && 'left out',
        isOpen && 'asked',
      ]
        .filter(Boolean)
        .join(' '),
  );
  expect(found).toEqual(expected);
});
