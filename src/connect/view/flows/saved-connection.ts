import { enter } from '../../../navigation/view/router';
import { type Fields, fieldsOf, listOf } from '../../../shared/records';
import { send } from '../../../shared/view/send';
import type { ConnectionRow } from '../../connections/records';
import { cardView } from '../../directory/card-view';
import { errorText } from '../../error-texts';
import { kindMeta } from '../../systems';
import { call } from '../call';
import { connections, loadList } from '../connections';
import { setFlowPill } from '../frame';
import { say } from '../message-line';
import type { FlowPill } from '../panel';
import { requestStorePermission } from './host-access';

/** The connection of a kind in the loaded list, in whichever state. */
export function findConn(kind: string): Fields | null {
  return (
    listOf(connections.list?.connections)
      .map(fieldsOf)
      .find((conn) => conn.kind === kind) ?? null
  );
}

/** The settings of a connection that stands; none of one that was ended. */
export function liveSummary(conn: Fields | null): Fields | null {
  return conn && conn.status !== 'disconnected' ? fieldsOf(conn.summary) : null;
}

export function showStateOf(kind: string, conn: Fields | null): void {
  const off: FlowPill = { text: 'غير متصل', tone: 'muted' };
  setFlowPill(liveSummary(conn) ? cardView({ kind }, conn, {}).pill : off);
}

export async function disconnectConn(conn: Fields | null, tell: (text: string) => void): Promise<void> {
  if (!conn) return;
  const reply = await call('disconnect', { id: conn.id });
  if (!reply.ok) return tell(errorText(reply));
  enter('systems');
  say('اتفصل الربط. الفواتير اللي وصلت قبل كده فضلت في الطابور.', 'ok');
}

/** After a good save: fetches the first invoices, and says on the systems tab what came of it. */
export async function startSync(answer: unknown): Promise<void> {
  const { id } = fieldsOf(fieldsOf(answer).connection);
  const fault = id ? await syncFault(id) : '';
  enter('systems');
  if (fault) say(`اتحفظ الربط، بس المزامنة دلوقتي فشلت: ${fault}`);
  else say('اتحفظ الربط والمزامنة بدأت.', 'ok');
  void send('q-sync');
}

/** Has the browser allow a connection's system, which must follow a press at once, and fetches what waits there. */
export async function letIn({ id, kind, url }: ConnectionRow, tell: typeof say): Promise<void> {
  const { name } = kindMeta(kind);
  if (!(await requestStorePermission(url, (text) => tell(text, 'bad'), name))) return;
  const fault = await syncFault(id);
  if (fault) tell(fault, 'bad');
  else tell(`تم السماح بالاتصال إلى ${name} ✓`, 'ok');
  void send('q-sync');
}

/** A sync reads all systems and succeeds as such; what it says of this one stands in its row. */
async function syncFault(id: unknown): Promise<string> {
  const sync = await call('sync_now', { id });
  if (!sync.ok) return errorText(sync);
  await loadList(true);
  const row = listOf(connections.list?.connections)
    .map(fieldsOf)
    .find((conn) => conn.id === id);
  return row?.status === 'error' ? cardView({ kind: row.kind }, row, {}).note : '';
}
