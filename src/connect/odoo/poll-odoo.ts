import type { ConnectorCredentials } from '../../localfirst/connector-secrets';
import { contentHashOf } from '../../shared/content-hash';
import { asText, failureText } from '../../shared/text';
import type { ConnectionRow } from '../connections/records';
import type { Destination } from '../pull/connected-system';
import { odooSecond, PAGE } from '../pull/odoo-paging';
import { ownAmong } from '../pull/own-among';
import type { PulledItem } from '../pull/pulled-item';
import { contentToHash, documentOf, isBefore, withoutOwnCodes } from '../pull/wanted';
import { companiesOf } from './companies';
import { keyStart } from './map-move';
import { pullInvoices, readInvoices } from './pull-invoices';
import { logIn, type OdooConfig } from './rpc';
import { stillPosted } from './still-posted';

/** Fifty invoices each; what is left over comes at the next poll. */
const PAGES = 5;
const LONGEST_CHANGE_MS = 10 * 60_000;

/** Reads what is new or has changed, and asks what became of the invoices that are here. */
export async function pollOdoo(row: ConnectionRow, { apiKey }: ConnectorCredentials, queue: Destination) {
  const { db, user, uid, transport, company_id, include_credit_notes, codes_from_internal_ref, since } =
    row.summary;
  const given = { url: row.url, db, user, uid, transport, apiKey, companyId: company_id, connId: row.id };
  const atStake = ownAmong(queue.atStake(), keyStart(row.id));
  // Before the reading, which then brings whatever has changed of those that are posted again.
  const asked = await askFirst(given, [...atStake.keys()]);
  if (!asked.ok) return asked;
  const { posted, known } = asked;
  const those = (isPosted: boolean) =>
    [...atStake].filter(([move]) => posted.has(move) === isPosted).map(([, id]) => id);

  // Their numbers may have gone to others.
  await queue.withdraw(those(false));
  const take = async (items: readonly PulledItem[]) => {
    const wanted = items
      .filter((item) => include_credit_notes !== false || documentOf(item).documentType !== 'c')
      .filter((item) => !isBefore(since, documentOf(item).dateTimeIssued));
    const coded = codes_from_internal_ref === false ? wanted.map(withoutOwnCodes) : wanted;
    await queue.take(await Promise.all(coded.map(withOwnHash)));
  };
  // Neither the code of a tax nor the number of a buyer dates their invoices anew.
  const again = ownAmong(queue.outdated(), keyStart(row.id));
  const outdated = [...again.keys()];
  let { cursor, formerlyUntil } = readOnFrom(row.cursor);
  for (let start = 0; start < outdated.length; start += PAGE)
    await take(
      await readInvoices({ ...given, ...known }, outdated.slice(start, start + PAGE), formerlyUntil),
    );
  await queue.noteRead([...again.values()]);
  let isUpToDate = false;
  for (let page = 1; page <= PAGES && !isUpToDate; page++) {
    const answer = await pullInvoices(
      { ...given, ...known },
      { since: cursor, datedFrom: since, formerlyUntil, withCancelled: true },
    );
    if (!answer.ok && page === 1) return answer;
    if (!answer.ok) break;
    await take(answer.items);
    isUpToDate = !answer.more;
    cursor = isUpToDate ? minutesBefore(answer.cursor) : answer.cursor;
  }
  if (isUpToDate) await queue.restore(those(true));
  return {
    ok: true as const,
    cursor: cursor && `${cursor}${cursor.includes('|') ? '' : '|'}|${formerlyUntil}`,
    learned: { uid: known.uid },
  };
}

/** An amount outside the lines, such as a rounding, shows in nothing but the problem that it makes. */
async function withOwnHash(item: PulledItem): Promise<PulledItem> {
  const { problems } = item;
  return problems
    ? { ...item, content_hash: await contentHashOf({ ...contentToHash(item), problems }) }
    : item;
}

/** Never rejects. */
async function askFirst(config: OdooConfig, moves: readonly number[]) {
  try {
    const login = await logIn(config);
    const known = { uid: login.uid, companyId: await companiesOf(config, login) };
    return { ok: true as const, known, posted: await stillPosted(login.call, moves) };
  } catch (failure) {
    return { ok: false as const, error: failureText(failure) };
  }
}

/**
 * Where to read on. Older versions took some invoices for what they are not, and others never came: what they had
 * read is read once more. Behind a second bar the cursor keeps until when that was.
 */
function readOnFrom(stored: string | null): { cursor: string | null; formerlyUntil: string } {
  const [second, id, formerlyUntil] = asText(stored).split('|');
  return formerlyUntil === undefined
    ? { cursor: null, formerlyUntil: odooSecond(second) }
    : { cursor: `${second}|${id}`, formerlyUntil };
}

/**
 * Odoo dates a change by the beginning of its transaction, so one that took long appears behind others that
 * were read already. What is read twice is known to the queue.
 */
function minutesBefore(cursor: string | null): string | null {
  const moment = Date.parse(`${odooSecond(cursor).replace(' ', 'T')}Z`);
  return Number.isNaN(moment)
    ? cursor
    : new Date(moment - LONGEST_CHANGE_MS).toISOString().slice(0, 19).replace('T', ' ');
}
