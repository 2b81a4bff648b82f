import { docField, firstArray, type PortalResult } from '../../portal/calls/answers';
import { guardPortal } from '../../portal/calls/guard-portal';
import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import { portalFetch } from '../../portal/calls/portal-call';
import type { Verdict } from '../../queue/invoice-queue';
import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { ignoreStop } from '../../submissions/stop';
import { type Submission, watchedSubmissions } from '../../submissions/submitted';
import { refusalText } from '../entering/refusal-text';
import { failedSteps } from '../verdicts/invalid-reasons';
import { verdictIn } from '../verdicts/poll-statuses';

/** What the portal says of a receipt that it took. */
export interface ReceiptState {
  /** None while the portal looks into it. */
  verdict?: Verdict;
  reason: string;
}

/** By the receipts' uuids. */
export type ReceiptStates = Map<string, ReceiptState>;

const PAGE_SIZE = 100;
/** So far back an older receipt is looked for in a list. */
const MOST_ROWS = 1000;
const DAY_MS = 24 * 60 * 60_000;
/** So long before it was sent a receipt may have been written. */
const WRITTEN_BEFORE_MS = 7 * DAY_MS;

/** Reads what has become of receipts, and keeps all that the portal says on the way. */
export function stateReader(tabId: number) {
  const states: ReceiptStates = new Map();
  const closed = new Set<string>();
  let calls = 0;

  /** False where the portal doesn't show this list. Its pages may be shorter than asked for. */
  async function readList(
    path: string,
    query: Record<string, string>,
    isWanted: (rowsRead: number) => boolean,
  ): Promise<boolean> {
    const rows = new Set<string>();
    for (let page = 1; !closed.has(path) && isWanted(rows.size); page++) {
      calls++;
      const place = { PageSize: PAGE_SIZE, PageNo: page };
      const answer = await portalFetch(tabId, 'GET', portalPath(path, { ...query, ...place }));
      // Here these say nothing of the login.
      const isClosed = answer.status === 403 || answer.status === 404;
      if (isClosed && page === 1) closed.add(path);
      const listed = isClosed ? [] : statesIn(guardPortal(answer));
      // The end, or a list that gives the same page again and again.
      if (listed.every(([uuid]) => rows.has(uuid))) break;
      for (const [uuid, state] of listed) {
        rows.add(uuid);
        if (state) states.set(uuid, state);
      }
    }
    return !closed.has(path);
  }

  return {
    states,
    /** Looks for receipts that were sent just now, or last. */
    readNewest(uuids: readonly string[]): Promise<boolean> {
      const mostRows = uuids.length + PAGE_SIZE;
      const isWanted = (rowsRead: number) => rowsRead < mostRows && uuids.some((uuid) => !states.has(uuid));
      return readList(PORTAL_PATHS.receiptRecent, {}, isWanted);
    },
    /** How often the portal was asked. */
    calls: () => calls,
    /**
     * Asks for the receipts of one batch: by the submission that carried them, else in the list of receipts.
     * False where the portal keeps all of that closed.
     */
    async read(batch: readonly Submission[]): Promise<boolean> {
      const isWanted = () => batch.some(({ record }) => !states.has(record.uuid ?? ''));
      // New receipts stand first.
      const mostRows = watchedSubmissions(batch).length ? batch.length + PAGE_SIZE : MOST_ROWS;
      const isListWanted = (rowsRead: number) => isWanted() && rowsRead < mostRows;
      const { submission: guid, at } = batch[0]!.record;
      const ofSubmission = portalPath(PORTAL_PATHS.receiptProcessDetails, { guid });
      const isOpen = Boolean(guid) && (await readList(ofSubmission, {}, isWanted));
      if (!isWanted()) return true;
      const days = {
        DateTimeIssuedFrom: second(at - WRITTEN_BEFORE_MS),
        DateTimeIssuedTo: second(at + DAY_MS),
      };
      const isSearched = await readList(PORTAL_PATHS.receiptSearch, days, isListWanted);
      // A sale of last month may have left only now.
      const isListed = isWanted() && (await readList(PORTAL_PATHS.receiptRecent, {}, isListWanted));
      return isOpen || isSearched || isListed;
    },
  };
}

/** Which of these receipts the portal has; none while it doesn't tell. */
export async function listedAmong(tabId: number, uuids: readonly string[]): Promise<Set<string>> {
  const { states, readNewest } = stateReader(tabId);
  await readNewest(uuids).catch(ignoreStop);
  return new Set(uuids.filter((uuid) => states.has(uuid)));
}

const UNDER_REVIEW = /^(?:submitted|in.?progress|processing|pending)?$/i;

const second = (time: number) => `${new Date(time).toISOString().slice(0, 19)}Z`;

/** Nothing of a receipt that was cancelled since, or whose state has another name: no verdict will come. */
function statesIn({ body }: PortalResult): [uuid: string, state: ReceiptState | undefined][] {
  const rows = firstArray(body, ['result', 'receipts', 'documents', 'items', 'data']) ?? [];
  return rows.map(fieldsOf).map((row) => {
    const status = docField(row, ['status', 'receiptStatus', 'documentStatus']);
    const verdict = verdictIn(status);
    const isKnown = verdict || UNDER_REVIEW.test(status);
    return [
      uuidOf(row),
      isKnown ? { verdict, reason: verdict === 'invalid' ? reasonIn(row) : '' } : undefined,
    ];
  });
}

/** The portal may take a batch and leave some of it out. */
export function leftOut({ body }: PortalResult): ReceiptStates {
  const rows = firstArray(body, ['rejectedDocuments', 'rejectedReceipts']) ?? [];
  return new Map(
    rows.map(fieldsOf).map((row) => [uuidOf(row), { verdict: 'invalid', reason: reasonIn(row) }]),
  );
}

const uuidOf = (row: Fields) => docField(row, ['uuid', 'receiptUuid', 'receiptUUID']).toLowerCase();

function reasonIn(row: Fields): string {
  const steps = failedSteps(row);
  if (steps.text) return steps.text;
  const { errors, error } = row;
  const isTold = listOf(errors).length > 0 || Boolean(error);
  return isTold
    ? refusalText('PORTAL_REFUSED', { body: { errors, error } })
    : docField(row, ['statusReason', 'documentStatusReason', 'reason', 'status']) || 'Invalid';
}
