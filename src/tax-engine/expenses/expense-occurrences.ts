/*
 * Turns expense definitions into dated monthly occurrences with their amount, withholding and paid
 * state. Each record is normalized first, then tried against the months of the range: one step
 * works out what falls due, the next applies what the owner changed for that month. A null amount
 * drops the month, whereas 0 stays as an occurrence. Payments are counted from the start date and
 * not from the range, so a shorter range gives the same figures for the months it holds.
 */
import { fieldsOf, numberOf } from '../../shared/records';
import { percentOf, r2 } from '../cents';
import {
  dayInMonth,
  enumerateMonths,
  monthsBetweenYm,
  quarterOfDate,
  shiftYmStr,
  timeOr,
  utcDate,
} from '../periods';
import { compareText, recordsOf } from '../reading';
import { type ExpenseDefinition, type ExpenseRecord, normalizeExpenseDef } from './expense-definition';

/** One expense in one month. */
export interface ExpenseOccurrence {
  expenseId: string;
  /** Unique for an expense and a month. */
  occurrenceKey: string;
  category: string;
  description: string;
  frequency: ExpenseDefinition['frequency'];
  recognitionMode: ExpenseDefinition['recognitionMode'];
  date: string;
  monthKey: string;
  quarterKey: string;
  amount: number;
  whtRate: number;
  whtAmount: number;
  whtNatureCode: string;
  supplierRin: string;
  supplierName: string;
  paid: boolean;
  isFuture: boolean;
  /** Whether the amount is one month's share of a longer payment. */
  isAmortized: boolean;
}

/**
 * A step of 1 also marks what can't be spread: accrual changes nothing for single, weekly and
 * monthly expenses.
 */
const MONTHS_BETWEEN_PAYMENTS = { once: 1, weekly: 1, monthly: 1, quarterly: 3, semiannual: 6, annual: 12 };
const WEEK_MS = 7 * 24 * 60 * 60 * 1000;

/**
 * The expenses of a range of months by date. `now` decides what counts as paid and as still to come; `withSkipped`
 * also gives the payments that the owner left out.
 */
export function expandExpensesForRange(
  expenses: readonly ExpenseRecord[],
  fromYm: string,
  toYm: string,
  options: { now?: Date; withSkipped?: boolean } = {},
): ExpenseOccurrence[] {
  const months = enumerateMonths(fromYm, toYm).map(({ key }) => key);
  const today = utcDate(timeOr(options.now));
  const [first, last] = fromYm <= toYm ? [fromYm, toYm] : [toYm, fromYm];
  // Needed for single expenses alone; the others are tried in the months of the range themselves.
  const inRange = (month: string) => months.length > 0 && month >= first && month <= last;
  return recordsOf(expenses)
    .flatMap((record) => {
      const expense = normalizeExpenseDef(record);
      const start = expense.startDate.slice(0, 7);
      const due = expense.frequency === 'once' ? [start].filter(inRange) : months;
      return due.flatMap((month) => occurrenceIn(expense, month, today, options.withSkipped) ?? []);
    })
    .sort((a, b) => compareText(a.date, b.date));
}

function occurrenceIn(
  expense: ExpenseDefinition,
  month: string,
  today: string,
  withSkipped = false,
): ExpenseOccurrence | null {
  const change = fieldsOf(expense.overrides[month]);
  const computed = change.skipped === true && !withSkipped ? null : amountIn(expense, month);
  if (computed === null) return null;

  const isAmortized = isSpread(expense);
  // Day 31 moves to the last day of a shorter month: a start on 2025-10-31 gives 2025-11-30.
  const date = dayInMonth(month, Number(expense.startDate.slice(8)));
  // The owner's figure wins even when it is 0, but only in a month where something falls due.
  // Withholding is taken of the result.
  const amount = r2(numberOf(change.actualAmount) ?? computed);
  const { id, description, whtRate, annualEscalationPct: escalation } = expense;
  const escalated = escalation > 0 && yearsSinceStart(expense, month) > 0;
  return {
    expenseId: id,
    occurrenceKey: `${id}:${month}`,
    category: expense.category,
    description:
      description + (isAmortized ? ' (استحقاق شهري)' : '') + (escalated ? ` (زيادة ${escalation}%/سنة)` : ''),
    frequency: expense.frequency,
    recognitionMode: expense.recognitionMode,
    date,
    monthKey: month,
    quarterKey: quarterOfDate(month),
    amount,
    whtRate,
    whtAmount: percentOf(amount, whtRate),
    whtNatureCode: expense.whtNatureCode,
    supplierRin: expense.supplierRin,
    supplierName: expense.supplierName || description,
    paid: typeof change.paid === 'boolean' ? change.paid : expense.paidByDefault && date <= today,
    isFuture: date > today,
    isAmortized,
  };
}

/** What the expense costs in a month, or null when nothing falls due in it. */
function amountIn(expense: ExpenseDefinition, month: string): number | null {
  const { frequency, amount, annualEscalationPct } = expense;
  // The caller has already matched the start month, so end and escalation play no part.
  if (frequency === 'once') return amount;
  const distance = monthsBetweenYm(expense.startDate.slice(0, 7), month);
  if (distance < 0 || month > lastMonth(expense)) return null;

  // Compounds once for each whole year since the start: 12,000 at 10 % becomes 13,200, then
  // 14,520.
  const escalated = r2(amount * (1 + annualEscalationPct / 100) ** yearsSinceStart(expense, month));
  if (frequency === 'weekly') {
    const payments = weeklyPaymentsIn(expense, month);
    return payments > 0 ? r2(escalated * payments) : null;
  }
  const step = MONTHS_BETWEEN_PAYMENTS[frequency];
  // Each month is rounded by itself, so 1,000 a quarter gives three times 333.33.
  if (isSpread(expense)) return r2(escalated / step);
  return distance % step === 0 ? escalated : null;
}

function isSpread({ frequency, recognitionMode }: ExpenseDefinition): boolean {
  return recognitionMode === 'accrual' && MONTHS_BETWEEN_PAYMENTS[frequency] > 1;
}

function yearsSinceStart({ startDate }: ExpenseDefinition, month: string): number {
  return Math.floor(monthsBetweenYm(startDate.slice(0, 7), month) / 12);
}

/** The month of the end date counts whole. Weekly payments are counted one by one instead. */
function lastMonth({ startDate, endMode, endDate, occurrences, frequency }: ExpenseDefinition): string {
  if (endMode === 'endDate' && endDate) return endDate.slice(0, 7);
  // Sorts after the months of any ordinary range, so the expense has no end here.
  if (endMode !== 'occurrences' || frequency === 'weekly') return '9999-12';
  // The last payment covers its full step: 2 half-yearly payments from 2024-12 reach 2025-11,
  // which lets 2025-06 in and keeps 2025-12 out.
  return shiftYmStr(startDate.slice(0, 7), occurrences * MONTHS_BETWEEN_PAYMENTS[frequency] - 1);
}

function weeklyPaymentsIn(expense: ExpenseDefinition, month: string): number {
  // A month's payments are the count up to its last day less the count up to the last day before
  // it. With 8 payments from 2025-09-01, October has 8 - 5 = 3.
  const untilLast = weeklyPaymentsUntil(expense, dayInMonth(month, 31));
  return untilLast - weeklyPaymentsUntil(expense, dayInMonth(shiftYmStr(month, -1), 31));
}

/** Counted from the start date, so that a month that is skipped or out of sight uses its payments up. */
function weeklyPaymentsUntil(expense: ExpenseDefinition, day: string): number {
  const { startDate, endMode, endDate, occurrences } = expense;
  // A payment on the end date itself still counts.
  const last = endMode === 'endDate' && endDate && endDate < day ? endDate : day;
  const payments = Math.floor((Date.parse(last) - Date.parse(startDate)) / WEEK_MS) + 1;
  // Before the start the count would fall below zero, and the first month would then get too many
  // payments.
  return Math.max(endMode === 'occurrences' ? Math.min(payments, occurrences) : payments, 0);
}
