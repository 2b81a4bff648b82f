/*
 * Reads back what a table of the form holds and compares it with the rows that were to be entered.
 * The rows come from the context, from the table's model or from its bound items, in that order.
 * They are then paired with the expected ones, and the amounts of each pair are brought under
 * common names before they are compared.
 */
import { type Fields, fieldsOf, figureOf, isFields, listOf } from '../../../shared/records';
import { type Mode, SAP_MAPPINGS } from '../mappings';
import type { Difference, Form10DropCheck } from '../outcome';
import { pairRows } from '../pair-rows';
import { pickDefined, rowKey } from '../rows';
import { controlOf, type Form10PageContext, getUi5Core } from './page';

/** The rows that stand in a side's table; null where neither it nor its data can be found. */
export function readBackFormRows(mode: Mode, context: Form10PageContext): Fields[] | null {
  if (context.readTableRows) return listOf(context.readTableRows(mode)).map(fieldsOf);
  const model = SAP_MAPPINGS.models[mode];
  const data = getUi5Core(context)?.getModel?.(model)?.getData?.();
  // The model may hold a bare array or an object with the rows under `results`, as OData lists do.
  const rows = Array.isArray(data) ? data : fieldsOf(data).results;
  // An empty array is an answer too: the table is empty, and its controls aren't asked.
  if (Array.isArray(rows)) return rows.map(fieldsOf);
  const items = controlOf(SAP_MAPPINGS.tables[mode], context)?.getItems?.();
  return (
    items?.map((item) => {
      // The binding of the named model comes before that of the default one. An item without
      // either is read as the row itself.
      const bound = item.getBindingContext?.(model) ?? item.getBindingContext?.();
      return fieldsOf(bound?.getObject?.() ?? item);
    }) ?? null
  );
}

const AMOUNTS = {
  amount: ['amount'],
  netAmount: ['netAmount', 'NET_AMM'],
  taxAmount: ['taxAmount', 'TAX_VAL'],
  total: ['total', 'TOTAL'],
  totalSales: ['totalSales', 'TAMMOUNT', 'unitPrice', 'UNITP'],
  discount: ['discount', 'DISC'],
};
type Amounts = Partial<Record<keyof typeof AMOUNTS, number>>;

/** A piastre, and what a computer's fractions add to it. */
const TOLERANCE = 0.015;

/** Finds the rows that the table dropped without a word, or took with other amounts. */
export function checkSilentDrops(
  expectedRows: readonly unknown[],
  readBackRows: readonly unknown[],
): Form10DropCheck {
  const missing: Form10DropCheck['missing'] = [];
  const mismatched: Form10DropCheck['mismatched'] = [];
  for (const { wanted: expected, standing: actual } of pairRows(
    expectedRows.map(fieldsOf),
    readBackRows.filter(isFields),
  ).pairs) {
    const key = rowKey(expected);
    if (!actual) {
      missing.push({ key, expected, reason: 'MISSING_ROW' });
      continue;
    }
    const diffs = differences(normalizeRowAmounts(expected), normalizeRowAmounts(actual));
    if (diffs.length > 0) mismatched.push({ key, expected, actual, diffs });
  }
  // ok rests on the two lists and not on the counts: a table that held other rows before may show
  // a higher actualCount and still pass.
  return {
    ok: missing.length === 0 && mismatched.length === 0,
    expectedCount: expectedRows.length,
    actualCount: readBackRows.length,
    missing,
    mismatched,
  };
}

function normalizeRowAmounts(row: Fields): Amounts {
  const amounts: Amounts = {};
  for (const [field, names] of Object.entries(AMOUNTS)) {
    const amount = figureOf(pickDefined(row, ...names));
    // An amount that yields no figure is left out, and so isn't compared when it is missing from
    // the expected row.
    if (amount !== null) amounts[field as keyof Amounts] = amount;
  }
  return amounts;
}

function differences(expected: Amounts, actual: Amounts): Difference[] {
  return Object.entries(expected).flatMap(([name, wanted]): Difference[] => {
    const field = name as keyof Amounts;
    const found = actualAmountFor(actual, field);
    // A missing amount or net amount is a difference in itself. The other amounts are passed over
    // where the table doesn't show them.
    if (found === undefined)
      return field === 'amount' || field === 'netAmount' ? [{ field, expected: wanted, actual: null }] : [];
    // With 100.00 expected, 100.01 passes and 100.02 is reported.
    return Math.abs(found - wanted) > TOLERANCE ? [{ field, expected: wanted, actual: found }] : [];
  });
}

/** The table has one net amount, under one name or another. */
function actualAmountFor(actual: Amounts, field: keyof Amounts): number | undefined {
  // An expected amount of 50 is thus met by a row that gives 50 as its net amount, or as its total
  // if it has neither of the others.
  if (field === 'amount') return actual.amount ?? actual.netAmount ?? actual.total;
  return actual[field] ?? (field === 'netAmount' ? actual.amount : undefined);
}
