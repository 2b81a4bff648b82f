import type { Company } from '../../company/company';
import { changeOwnRecord, ownRecord } from '../../company/own-records';
import { hasSettled } from '../../localfirst/queue/settled';
import { loadItems } from '../../localfirst/queue/store';
import { CONNECTED_SYSTEMS } from './connected-systems';
import { type ConnectionKind, type ConnectionRow, KEY_CONNECT_SOURCES } from './records';

/*
 * A system counts its invoices from 1, as the next one does. So each has an id of its own, which theirs begin
 * with: the first of a kind that a company connects "loc-odoo", any further one its address, too. Disconnected
 * or not, it keeps that id, or its invoices would come anew.
 */
type System = Pick<ConnectionRow, 'kind' | 'url' | 'summary'>;

export async function sourceId(system: System, rows: readonly ConnectionRow[], company: Company) {
  const source = sourceOf(system);
  const known = { ...sourcesOf(rows), ...(await ownRecord(KEY_CONNECT_SOURCES, company)) };
  const former = Object.keys(known).find((id) => known[id] === source);
  if (former) return former;
  const first = `loc-${system.kind}`;
  const isTaken = first in known || (await hasInvoicesOf(first, system.kind, company));
  return isTaken ? `loc-${source}` : first;
}

/** A connection whose id came to stand for another system, by a backup of a second device, is read anew under its own. */
export async function withOwnIds(rows: readonly ConnectionRow[], company: Company): Promise<ConnectionRow[]> {
  const known = (await ownRecord(KEY_CONNECT_SOURCES, company)) ?? {};
  return rows.map((row) => {
    const source = sourceOf(row);
    return (known[row.id] ?? source) === source
      ? row
      : { ...row, id: `loc-${source}`, cursor: null, cursor_page: 0 };
  });
}

/** What is stored already stands: invoices came under it. */
export async function rememberSources(rows: readonly ConnectionRow[], company: Company): Promise<void> {
  const present = sourcesOf(rows);
  await changeOwnRecord(
    KEY_CONNECT_SOURCES,
    (stored = {}) =>
      Object.keys(present).every((id) => id in stored) ? undefined : { ...present, ...stored },
    company,
  );
}

function sourcesOf(rows: readonly ConnectionRow[]): Record<string, string> {
  return Object.fromEntries(rows.map((row) => [row.id, sourceOf(row)]));
}

/** "odoo@erp.example/main": what tells one system from the next, however its address is written. */
function sourceOf({ kind, url, summary }: System): string {
  const address = URL.parse(url);
  const [host, place] = address
    ? [address.host, CONNECTED_SYSTEMS[kind].placeOf(address, summary)]
    : [url, ''];
  return `${kind}@${host}${place}`;
}

/** Older versions forgot what they were disconnected from, while its invoices stayed. */
async function hasInvoicesOf(id: string, kind: ConnectionKind, company: Company): Promise<boolean> {
  const start = `${CONNECTED_SYSTEMS[kind].source}:${id}:`;
  const { items } = await loadItems(company);
  return [...items.keys()].some((item) => item.startsWith(start)) || hasSettled(start, company);
}
