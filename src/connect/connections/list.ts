import { companyOf } from '../../company/company';
import { ownRecord } from '../../company/own-records';
import type { AccountRecord } from '../../core/account/account-record';
import { localItemMapGet } from '../../localfirst/item-codes/map';
import type { LocalQueueItem } from '../../localfirst/queue/records';
import { loadItems } from '../../localfirst/queue/store';
import { INVOICE_NUMBER_IN_USE } from '../../queue/status';
import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { storedRecord } from '../../shared/storage';
import { meaningOf } from '../device-errors';
import { kindMeta } from '../systems';
import { KEY_CONNECT_UPLOADS } from '../upload/recent';
import { CONNECTED_KINDS, CONNECTED_SYSTEMS } from './connected-systems';
import type { ConnectList } from './messages';
import { receivedToday } from './received';
import { type ConnectionKind, type ConnectionRow, KEY_CONNECT_CONNS } from './records';
import { rowsOf } from './rows';

/** What this device can read itself; a key for a system that sends belongs to the server. */
const CATALOG = [...CONNECTED_KINDS, 'excel'].map((kind) => ({
  kind,
  category: kindMeta(kind).group,
  available: true,
}));

/** Another device of the company was reading just then. */
const NO_FAULT = ['', 'LEASED'];

export async function connectList(account: AccountRecord | undefined): Promise<ConnectList> {
  const company = companyOf(account);
  const rows = await storedRecord(KEY_CONNECT_CONNS);
  const { items } = await loadItems(company);
  const connections = rowsOf(rows, company).map((row) => ({
    ...shownRow(row),
    taken_numbers: takenNumbers(row.kind, [...items.values()]),
  }));
  const [lastUpload] = listOf(await ownRecord(KEY_CONNECT_UPLOADS, company));
  const connected = connections.filter(({ status }) => status === 'connected').length;
  return {
    ok: true,
    catalog: CATALOG,
    connections,
    channels: { excel: { last_upload_at: fieldsOf(lastUpload).at }, json_local: {} },
    stats: {
      connected,
      received_today: await receivedToday(company),
      needs_attention: connections.length - connected,
      unmapped_codes: (await localItemMapGet(account)).counts.unmapped,
    },
  };
}

/** The numbers of its invoices that wait because another system had them first. */
function takenNumbers(kind: ConnectionKind, items: readonly LocalQueueItem[]): string[] {
  return items
    .filter(
      ({ source, problems }) =>
        source === CONNECTED_SYSTEMS[kind].source && problems.includes(INVOICE_NUMBER_IN_USE),
    )
    .map(({ internal_id }) => internal_id);
}

/** A connection whose last poll failed shows so; keys that were refused ask for new ones. */
function shownRow(row: ConnectionRow): Fields & { status: string } {
  const fault = row.last_error ?? '';
  if (NO_FAULT.includes(fault)) return { ...row };
  const isRefused = meaningOf(fault) === 'AUTH_FAILED';
  return { ...row, status: 'error', last_error_code: isRefused ? 'AUTH_FAILED' : fault, last_error: fault };
}
