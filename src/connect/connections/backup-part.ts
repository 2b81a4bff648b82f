import { joinedOwnRecord } from '../../company/backup-part';
import { belongsTo } from '../../company/company';
import { linkedCompany } from '../../company/linked-company';
import { type ConnectorSecret, KEY_CONNECT_SECRETS } from '../../localfirst/company-key/secrets-record';
import { type BackupPart, joinedRecord } from '../../shared/backup-part';
import { fieldsOf, listOf } from '../../shared/records';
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
