/*
 * Runs the trial balance and the party statements over one shared set of documents and payments,
 * so that both views of the same money can be compared. The fixtures mix sales, purchases, credit
 * notes, undated entries and a cancelled document. A change to any of them shifts the expected
 * totals of several tests at once.
 */
import { describe, expect, it } from 'vitest';
import { ledgerDocument } from '../../../tests/fakes/ledger-document';
import { summarizePayroll } from '../payroll';
import { computePartyStatements, type PartyPayment } from './party-statements';
import { computeTrialBalance } from './trial-balance';

const customer = { counterpartyRin: '123 456 789', counterpartyName: 'Nile' };
/**
 * The customer's tax id comes once with spaces and once without, to prove that both land on one
 * party. The undated sale and the cancelled one of 9999 test what a range lets in.
 */
const docs = [
  ledgerDocument({
    ...customer,
    netAmount: 1000,
    vatAmount: 140,
    whtAmount: 10,
    isManual: true,
    paidAmount: 500,
  }),
  ledgerDocument({
    ...customer,
    counterpartyRin: '123456789',
    kind: 'credit',
    netAmount: 100,
    vatAmount: 14,
    whtAmount: 1,
  }),
  ledgerDocument({
    direction: 'purchase',
    netAmount: 400,
    vatAmount: 56,
    whtAmount: 4,
    vatDeductible: true,
    isManual: true,
    paidAmount: 100,
  }),
  ledgerDocument({ direction: 'purchase', counterpartyName: 'Delta', netAmount: 50, vatAmount: 7 }),
  ledgerDocument({
    direction: 'purchase',
    kind: 'credit',
    netAmount: 40,
    vatAmount: 5.6,
    vatDeductible: true,
  }),
  ledgerDocument({ ...customer, dateIssued: '', netAmount: 10, vatAmount: 1.4 }),
  ledgerDocument({ ...customer, status: 'cancelled', netAmount: 9999 }),
];
const payment = (fields: Partial<PartyPayment>): PartyPayment => ({
  id: 'pay-1',
  side: 'customer',
  partyKey: '123456789',
  amount: 200,
  date: '2025-05-01',
  note: '',
  ...fields,
});
/**
 * Of these, the year's statement counts 200, 50 and the undated 1. The 1000 falls in the year
 * before, and -5 is not above zero.
 */
const payments = [
  payment({}),
  payment({ side: 'supplier', partyKey: 'delta', amount: 50 }),
  payment({ amount: 1, date: '' }),
  payment({ amount: 1000, date: '2024-12-31' }),
  payment({ amount: -5 }),
];

describe('the trial balance', () => {
  // The monthly expense starts in November and so occurs twice, which tests that recurring records
  // are spread over the range; the second expense is unpaid and must reach 2102 instead of the
  // bank.
  it('of a year with every kind of posting', () => {
    const balance = computeTrialBalance(
      docs,
      [
        { amount: 100.2, startDate: '2025-11-05', frequency: 'monthly', whtRate: 5 },
        { amount: 30, startDate: '2025-02-01', paidByDefault: false },
      ],
      summarizePayroll(
        [1, 2].map((id) => ({
          id: `${id}`,
          name: '',
          nationalId: '',
          insuranceNo: '',
          grossMonthly: 12_000,
        })),
      ),
      [
        {
          id: 'a',
          name: '',
          category: 'machinery',
          cost: 100_000,
          purchaseDate: '2025-06-01',
          accelerated30: true,
        },
      ],
      payments,
      { year: 2025 },
    );
    // Account 1201 is debited 1130 for the first sale and 11.4 for the undated one, and credited
    // 113 for the credit note, 500 paid with the sale, and payments of 200 and 1. In 2202, 4 comes
    // from the purchase and 2 × 5.01 from the monthly expense. The 457 in 5101 is 400 plus 57, as
    // the VAT of the Delta invoice is not deductible and stays in the cost.
    expect(balance.accounts.map(({ code, debit, credit }) => [code, debit, credit])).toEqual([
      ['1101', 701, 233_896.38],
      ['1201', 1141.4, 814],
      ['1301', 56, 5.6],
      ['1302', 10, 1],
      ['1501', 100_000, 0],
      ['1509', 0, 47_500],
      ['2101', 195.6, 509],
      ['2102', 0, 30],
      ['2201', 14, 141.4],
      ['2202', 0, 14.02],
      ['2203', 0, 108_444],
      ['3101', 0, 100_000],
      ['4101', 0, 1010],
      ['4102', 100, 0],
      ['5101', 457, 40],
      ['5201', 230.4, 0],
      ['5301', 342_000, 0],
      ['5401', 47_500, 0],
    ]);
    expect(balance).toMatchObject({ totalDebit: 492_405.4, totalCredit: 492_405.4, balanced: true });
  });

  it('posts a negative amount on the other side, and is empty without movement', () => {
    // Withholding of -5 raises the customer's debt to 100 + 5 = 105 and moves to the credit of
    // 1302, so both sides still come to 105.
    const odd = ledgerDocument({ netAmount: 100, whtAmount: -5 });
    expect(computeTrialBalance([odd], [], null, [], [], { year: 2025 })).toMatchObject({
      accounts: [
        { code: '1201', debit: 105, credit: 0 },
        { code: '1302', debit: 0, credit: 5, balance: -5 },
        { code: '4101', credit: 100 },
      ],
      balanced: true,
    });
    expect(computeTrialBalance([], [], null, [], [])).toMatchObject({
      accounts: [],
      totalDebit: 0,
      balanced: true,
    });
  });
});

describe('party statements', () => {
  it('join a party by the digits of its tax id, and settle what was paid', () => {
    const statements = computePartyStatements(docs, payments, { fromYm: '2025-01', toYm: '2025-12' });
    // Billed is 1130 less the credit note's 113. Paid is 500 on the document plus payments of 200
    // and 1, which leaves 316.
    expect(statements.customers).toMatchObject([
      {
        partyKey: '123456789',
        name: 'Nile',
        count: 2,
        totalNet: 900,
        totalBilled: 1017,
        totalPaid: 701,
        balance: 316,
      },
    ]);
    expect(statements.suppliers).toMatchObject([
      { partyKey: 'مورد', count: 2, totalBilled: 406.4, totalPaid: 100, balance: 306.4 },
      { partyKey: 'delta', totalBilled: 57, totalPaid: 50, balance: 7, lastDate: '2025-03-10' },
    ]);
    expect(statements).toMatchObject({
      totalReceivables: 316,
      totalPayables: 313.4,
      payments: { length: 3 },
    });
  });

  it('over everything take undated documents and earlier payments too', () => {
    const { customers, fromYm } = computePartyStatements(docs, payments, {
      fromYm: '2025-01',
      toYm: '2025-12',
      isAll: true,
    });
    // The undated sale adds 11.4 to what was billed and the earlier payment 1000 to what was paid,
    // so the balance turns negative: the customer has paid 672.6 too much.
    expect(customers[0]).toMatchObject({ count: 3, totalBilled: 1028.4, totalPaid: 1701, balance: -672.6 });
    expect(fromYm).toBe('');
  });
});
