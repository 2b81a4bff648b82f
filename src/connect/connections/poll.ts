import { type Company, companyOf } from '../../company/company';
import { isCustomerLocalAccount, KEY_ACCOUNT, KEY_TOKEN } from '../../core/account/account-record';
import { isNote } from '../../documents/note';
import { ensureLocalCompanyCdk, sessionOf } from '../../localfirst/company-key/company-key';
import type { CompanySession } from '../../localfirst/crypto/session';
import { isAtStake, isOutdated } from '../../localfirst/queue/recall';
import type { LocalQueueItem } from '../../localfirst/queue/records';
import { ensureLocalAdapterForAccount } from '../../localfirst/queue/runtime';
import { postStateOp } from '../../localfirst/state-client';
import { onAlarm } from '../../shared/alarm';
import { toHex } from '../../shared/bytes';
import { extVersion } from '../../shared/ext-version';
import type { Failure } from '../../shared/messages';
import { platform } from '../../shared/platform';
import { quietly } from '../../shared/quietly';
import { fieldsOf } from '../../shared/records';
import { localArea, storageGet } from '../../shared/storage';
import { asText } from '../../shared/text';
import { meaningOf } from '../device-errors';
import type { Destination, Pulled } from '../pull/connected-system';
import type { PulledItem } from '../pull/pulled-item';
import { POLL_LEASE_S } from '../pull/review-poll';
import { CONNECTED_SYSTEMS } from './connected-systems';
import { storedCredentials } from './credentials';
import { invoicedAs } from './invoiced';
import { countReceived } from './received';
import { type ConnectionRow, KEY_CONNECT_CONNS, NO_HOST_ACCESS } from './records';
import { changeRows, rowsOf } from './rows';
import { isSameChoice } from './settings';
import { withOwnIds } from './source-ids';

export type PollResult =
  { ok: true; polled: number; enqueued: number } | { ok: false; skipped: 'NOT_CUSTOMER_LOCAL' } | Failure;

/** Until the other device's lease is over. */
const LEASED_ALARM = 'quorvalen-connect-leased';

/** To be called in the worker's first pass. */
export function registerLeasedPoll(): void {
  onAlarm(LEASED_ALARM, () => connectPollTick());
}

let running: Promise<PollResult> | null = null;

/** Reads every connected system once; a second call while that goes on waits for the same. */
export function connectPollTick(isOwners = false): Promise<PollResult> {
  running ??= pollAll(isOwners).finally(() => {
    running = null;
  });
  return running;
}

/** For an owner who has just changed something here or there: a reading that began before it knows nothing of it. */
export async function connectPollNow(): Promise<PollResult> {
  await running?.catch(() => undefined);
  return connectPollTick(true);
}

async function pollAll(isOwners: boolean): Promise<PollResult> {
  const records = await storageGet(localArea(), [KEY_ACCOUNT, KEY_CONNECT_CONNS, KEY_TOKEN]);
  const account = records[KEY_ACCOUNT];
  if (!account || !isCustomerLocalAccount(account)) return { ok: false, skipped: 'NOT_CUSTOMER_LOCAL' };
  const company = companyOf(account);
  const result = { ok: true as const, polled: 0, enqueued: 0 };
  if (rowsOf(records[KEY_CONNECT_CONNS], company).length === 0) return result;
  const rows = await changeRows(company, (stored) => withOwnIds(stored, company));

  const queue = ensureLocalAdapterForAccount(account);
  await queue.ready();
  const known = new Set(queue.items().map(({ id }) => id));
  const session = records[KEY_TOKEN] ? await companySession(company) : null;
  const { withdraw, restore, noteRead } = queue;
  const atStake = (withNotes = true) =>
    queue
      .items()
      .filter((item) => isAtStake(item) && (withNotes || !isNote(item.document)))
      .map(({ id }) => id);
  const outdated = (withProblems: boolean) => () =>
    queue
      .items()
      .filter((item) => isOutdated(item, withProblems))
      // A shop tells of a refund only with its order.
      .flatMap(({ id, source_id = id, original_id = id }) => [source_id, original_id]);
  // Copied once for many of them.
  let present: readonly LocalQueueItem[] | null = null;
  const invoiced = (item: PulledItem) => {
    present ??= queue.items();
    return invoicedAs(item, present, company);
  };
  for (const row of rows) {
    if (!row.id || !row.url) continue;
    // Its owner has not said yet from when on it counts.
    if (row.status === 'needs_setup') continue;
    let added = 0;
    const take = async (items: PulledItem[]) => {
      present = null;
      const replies = await queue.putAll(items);
      // One that had changed and still waited was replaced: it had come in before.
      for (const reply of replies) if (reply.ok && !reply.duplicate && !known.has(reply.id)) added++;
    };
    const isNewVersion = row.read_by !== extVersion();
    const destination = {
      ...{ take, atStake, withdraw, restore, noteRead, invoiced },
      outdated: outdated(isOwners || isNewVersion),
    };
    const from = isNewVersion ? beforeOldNotes(row, queue.items()) : row;
    const outcome =
      (session && (await refusedLease(row, session))) ?? (await pulled(from, company, destination));
    if (outcome.ok) result.polled++;
    result.enqueued += added;
    await remember(row, outcome, added, company);
    // Two devices that tick at the same intervals would meet there each time, and one of them never read anything.
    if (!outcome.ok && outcome.error === 'LEASED')
      quietly(() => platform.alarms.create(LEASED_ALARM, { delayInMinutes: 1 }));
  }
  await countReceived(company, result.enqueued);
  return result;
}

/** Older versions didn't keep to which order a shop's refund belongs: where one is held, all since then is read again. */
function beforeOldNotes(row: ConnectionRow, items: readonly LocalQueueItem[]): ConnectionRow {
  const notes = items.filter(
    (item) =>
      item.id.startsWith(`woo:${row.id}:`) &&
      isNote(item.document) &&
      !item.original_id &&
      item.problems.length > 0 &&
      isAtStake(item),
  );
  const dates = notes.map(({ document }) => asText(fieldsOf(document).dateTimeIssued)).filter(Boolean);
  const [first = ''] = dates.toSorted();
  return first && first < asText(row.cursor) ? { ...row, cursor: first, cursor_page: 0 } : row;
}

/** One system that is down keeps no other from being read. */
async function pulled(row: ConnectionRow, company: Company, queue: Destination) {
  const { pull, pollFailure } = CONNECTED_SYSTEMS[row.kind];
  const outcome = await storedCredentials(company, row.kind, row.url, row)
    .then((credentials) => pull(row, credentials, queue))
    .catch(() => ({ ok: false as const, error: pollFailure }));
  const isUnreached = !outcome.ok && meaningOf(outcome.error) === 'NETWORK_ERROR';
  return isUnreached && !(await mayReach(row)) ? { ok: false as const, error: NO_HOST_ACCESS } : outcome;
}

/** Without its owner's leave the browser lets through only what the system itself opens to every page. */
function mayReach({ url }: ConnectionRow): Promise<boolean> {
  const origins = [`${URL.parse(url)?.origin}/*`];
  return platform.permissions.contains({ origins }).catch(() => true);
}

async function companySession(company: Company): Promise<{ session: CompanySession; epoch: number } | null> {
  try {
    const key = await ensureLocalCompanyCdk(company);
    return { session: await sessionOf(key), epoch: key.epoch };
  } catch {
    return null;
  }
}

/** Of the company's devices one reads a connection at a time. Null: this one may. */
async function refusedLease(
  { id }: ConnectionRow,
  { session, epoch }: { session: CompanySession; epoch: number },
): Promise<Failure | null> {
  const key = await session.fenceH(new TextEncoder().encode(`poll|${id}`));
  const lease = { doc_key: toHex(key), cdk_ver: epoch, lease_s: POLL_LEASE_S };
  const answer = await postStateOp('poll_lease', lease);
  if (answer.ok === true || answer.error === 'NOT_LINKED') return null;
  return { ok: false, error: asText(answer.error) || 'POLL_LEASE_REFUSED' };
}

/** Lays what was read over the row as it is by now; one that was removed or leads elsewhere stays so. */
async function remember(polled: ConnectionRow, outcome: Pulled | Failure, added: number, company: Company) {
  const { id, kind, url } = polled;
  await changeRows(company, (rows) =>
    rows.map((row) => {
      if (row.id !== id || row.url !== url) return row;
      const reached = outcome.ok && isSameChoice(kind, row.summary, polled.summary) ? outcome : null;
      return {
        ...row,
        ...(reached && {
          ...{ cursor: reached.cursor, cursor_page: reached.cursor_page ?? 0 },
          read_by: extVersion(),
        }),
        summary: { ...row.summary, ...reached?.learned },
        last_sync_at: new Date().toISOString(),
        last_error: outcome.ok ? '' : outcome.error,
        invoices_received: row.invoices_received + added,
      };
    }),
  );
}
