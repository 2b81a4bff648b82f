import { belongsTo, type Company } from '../../company/company';
import { listOf } from '../../shared/records';
import { changeRecord } from '../../shared/storage';
import { CONNECTED_SYSTEMS } from './connected-systems';
import { type ConnectionRow, KEY_CONNECT_CONNS } from './records';
import { rememberSources } from './source-ids';

/** The company's connections out of the stored list, which may hold those of other companies, or of unknown kinds. */
export function rowsOf(stored: unknown, company: Company): ConnectionRow[] {
  return (listOf(stored) as ConnectionRow[]).filter(
    (row) => belongsTo(row, company) && Object.hasOwn(CONNECTED_SYSTEMS, row.kind),
  );
}

/** Changes the company's connections and leaves those of others alone. What their ids stand for is kept for good. */
export async function changeRows(
  company: Company,
  change: (rows: ConnectionRow[]) => ConnectionRow[] | Promise<ConnectionRow[]>,
): Promise<ConnectionRow[]> {
  const all = await changeRecord(KEY_CONNECT_CONNS, async (stored) => {
    const held = rowsOf(stored, company);
    const changed = await change(held);
    await rememberSources([...changed, ...held], company);
    const others = (listOf(stored) as ConnectionRow[]).filter((row) => !held.includes(row));
    return [...others, ...changed];
  });
  return rowsOf(all, company);
}
