import { numberOnReturn } from '../../exports/model10/invoice-number';
import { CREDIT_NOTE, CUSTOMS_PERMIT, DEBIT_NOTE, UNTAXED } from '../../exports/upload-sheets/codes';
import { groupBy } from '../../shared/group-by';
import type { Fields } from '../../shared/records';
import { ABSENT, amountsOf, keyParts, rowKey } from './rows';

/** Wanted rows with those of a table that stand for them, and the table's other rows. */
export interface Paired {
  pairs: { wanted: Fields; standing: Fields | undefined }[];
  others: Fields[];
}

/**
 * Finds wanted rows in a table. A draft may hold an invoice under another type of document or commodity than it
 * would be entered with today: earlier versions filed every sale as one to a consumer. It is the same invoice.
 */
export function pairRows(wanted: readonly Fields[], table: readonly Fields[]): Paired {
  const others = new Set(table);
  const pairs: Paired['pairs'] = wanted.map((row) => ({ wanted: row, standing: undefined }));
  for (const keyOf of [rowKey, documentKey]) {
    const rows = groupBy([...others], keyOf);
    for (const pair of pairs) {
      pair.standing ??= rows.get(keyOf(pair.wanted))?.shift();
      if (pair.standing) others.delete(pair.standing);
    }
  }
  return { pairs, others: [...others] };
}

/** What stays of a row's key whatever it was filed under: a note isn't an invoice, nor is an exempt part a taxed one. */
function documentKey(row: Fields): string {
  const [type, number, commodity] = keyParts(row);
  if ([type, number, commodity].includes(ABSENT)) return rowKey(row);
  return [
    type === CREDIT_NOTE || type === DEBIT_NOTE ? type : '',
    type === CUSTOMS_PERMIT ? numberOnReturn(number, true) : number,
    UNTAXED.includes(commodity) ? commodity : '',
  ].join('|');
}

/** Rows that repeat one that is wanted: its key, or its document with the same amounts. */
export function doublesOf(wanted: readonly Fields[], table: readonly Fields[]): Fields[] {
  const contentKey = (row: Fields) => {
    const { net, tax } = amountsOf(row);
    return `${documentKey(row)}|${net.toFixed(2)}|${tax.toFixed(2)}`;
  };
  const keys = new Set(wanted.map(rowKey));
  const contents = new Set(wanted.map(contentKey));
  return pairRows(wanted, table).others.filter(
    (row) => keys.has(rowKey(row)) || contents.has(contentKey(row)),
  );
}
