import { joinedOwnRecord } from '../../company/backup-part';
import { belongsTo, type Company } from '../../company/company';
import { linkedCompany } from '../../company/linked-company';
import { ownRecord } from '../../company/own-records';
import { type ConnectorSecret, KEY_CONNECT_SECRETS } from '../../localfirst/company-key/secrets-record';
import { LOCAL_QUEUE_KEYS, storedItem } from '../../localfirst/queue/records';
import { hasLeft } from '../../localfirst/queue/restore-items';
import { type BackupPart, joinedRecord } from '../../shared/backup-part';
import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { storedRecord } from '../../shared/storage';
import { type ConnectionRow, KEY_CONNECT_CONNS, KEY_CONNECT_SOURCES } from './records';

/** An id that stood for another system on the device of the snapshot stands for none from now on. */
export const sourcesPart = joinedOwnRecord(
  KEY_CONNECT_SOURCES,
  (here = {}, given) => {
    const isSame = (id: string) => given[id] === undefined || given[id] === here[id];
    const own = Object.keys(here).map((id) => [id, isSame(id) ? here[id] : '']);
    return { ...given, ...Object.fromEntries(own) };
  },
  { onlyGrows: true },
);

/**
 * A snapshot's records, of which the waiting invoices would count as those of another system here: its id stands for
 * that one. They get the ids under which their own would be connected beside it. What has left keeps its id, by which
 * the records of submissions know it.
 */
export async function withOwnSources(records: Fields): Promise<Fields> {
  const here = (await ownRecord(KEY_CONNECT_SOURCES)) ?? {};
  const others = Object.entries(fieldsOf(records[KEY_CONNECT_SOURCES])).filter(
    ([id, source]) => source && (here[id] ?? source) !== source,
  );
  if (others.length === 0) return records;
  const company = await linkedCompany();
  const renamed = (stored: unknown) => {
    const item = storedItem(stored);
    if (!item || !belongsTo(item, company) || hasLeft(item)) return stored;
    const [id, source] = others.find(([other]) => item.id.startsWith(`${item.source}:${other}:`)) ?? [];
    return id ? { ...fieldsOf(stored), id: item.id.replace(id, `loc-${source}`) } : stored;
  };
  const queues = LOCAL_QUEUE_KEYS.filter((key) => key in records).map((key) => {
    const items = Object.entries(fieldsOf(records[key]));
    return [key, Object.fromEntries(items.map(([name, stored]) => [name, renamed(stored)]))];
  });
  return { ...records, ...Object.fromEntries(queues) };
}

/**
 * A snapshot's records, with the connections here of companies that its device didn't know: whoever goes back to it
 * doesn't mean them. Rows of older versions name no company, and would be read for the one that is linked here.
 */
export async function withRowsOfOthers(records: Fields, maker: Company): Promise<Fields> {
  if (!(KEY_CONNECT_CONNS in records)) return records;
  const rows = (listOf(records[KEY_CONNECT_CONNS]) as ConnectionRow[]).map((row) => ({
    ...row,
    company_id: row.company_id || maker.id,
  }));
  const known = new Set(rows.map(({ company_id }) => company_id));
  const here = (await storedRecord(KEY_CONNECT_CONNS)) ?? [];
  const ofOthers = here.filter((row) => !belongsTo(row, maker) && !known.has(row.company_id!));
  return { ...records, [KEY_CONNECT_CONNS]: [...rows, ...ofOthers] };
}

/** A poll that brought nothing changes nothing but its time. */
export const connectionsPart = joinedRecord<ConnectionRow[]>(KEY_CONNECT_CONNS, joinedConnections, {
  essence: ({ [KEY_CONNECT_CONNS]: rows }) =>
    (listOf(rows) as ConnectionRow[]).map(({ last_sync_at: _, last_error: __, ...row }) => row),
});

async function joinedConnections(here: readonly ConnectionRow[] = [], given: readonly ConnectionRow[]) {
  const nameOf = await systemNames();
  const own = new Set(here.map(nameOf));
  return [...here, ...given.filter((row) => !own.has(nameOf(row)))];
}

/** The credentials of a system that is connected here stay with it: its address may be another by now. */
export function withConnectedKeys(part: BackupPart): BackupPart {
  return {
    ...part,
    async putBack({ [KEY_CONNECT_SECRETS]: secrets, ...others }, replace) {
      const nameOf = await systemNames();
      const rows = replace ? [] : (listOf(await storedRecord(KEY_CONNECT_CONNS)) as ConnectionRow[]);
      const connected = new Set(rows.map(nameOf));
      const lacking = Object.entries(fieldsOf(secrets) as Record<string, ConnectorSecret>).filter(
        ([name, { company_id }]) => !connected.has(nameOf({ kind: name.split('@', 1)[0]!, company_id })),
      );
      await part.putBack({ ...others, [KEY_CONNECT_SECRETS]: Object.fromEntries(lacking) }, replace);
    },
  };
}

/** Tells the one system of a kind that each company may have connected. */
async function systemNames() {
  const company = await linkedCompany();
  return ({ kind, company_id }: { kind: string; company_id?: string | undefined }) =>
    `${kind} ${belongsTo({ company_id }, company) ? company.id : company_id}`;
}
