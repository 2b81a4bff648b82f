import { chain } from '../shared/chain';
import { isRecent } from '../shared/recent';
import { changeRecord, localArea, storageSet, storedRecord } from '../shared/storage';
import { isSameNumber } from '../shared/typed-figure';
import { KEY_SUBMITTED, type SubmittedRecord } from './records';

/**
 * The records of what was entered on the portal: the reason why no invoice is ever entered twice. The
 * run, the status watch and the reports change them at any time, so each change reads them anew.
 * `docs/invoice-states.md` has what each state means.
 */
const SUBMITTED_KEEP = 5000;
const SUBMITTED_HISTORY_KEEP = 1000;
/** A younger document is asked about every few seconds until the portal has judged it. */
const STATUS_WATCH_MAX_MS = 30 * 60_000;

export const KEY_SUBMITTED_HISTORY = 'quorvalen_submitted_history';

/** An attempt that the portal declared dead, so that its invoice could be entered again. */
export interface DeadAttempt {
  internal_id: string;
  uuid: string;
  /** Of the attempts before it. */
  deadCopies?: readonly string[];
  /** As in the submitted record. */
  previous?: string;
  final: string;
  reason: 'invalid' | 'portal_dead';
  ver: string;
  at: number;
  dropped_at: number;
}

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_SUBMITTED_HISTORY]: readonly DeadAttempt[];
  }
}

/** Whose document a number means: companies number alike, and so do invoices and receipts. */
export interface DocumentOwner {
  /** The tax number of the portal login. */
  rin: string;
  kind?: 'receipt';
}

/** A record with the number of its document, and the key under which it is stored. */
export interface Submission {
  key: string;
  internalId: string;
  record: SubmittedRecord;
}

const inTurn = chain();

export async function loadSubmitted(): Promise<Submission[]> {
  return submissionsOf(Object.entries((await storedRecord(KEY_SUBMITTED)) ?? {}));
}

function submissionsOf(records: Iterable<[string, SubmittedRecord]>): Submission[] {
  return Array.from(records, ([key, record]) => ({ key, internalId: record.internal_id ?? key, record }));
}

/** A record of an older version doesn't name its company: it counts for each. */
export function isOwned({ record }: Submission, { rin, kind }: DocumentOwner): boolean {
  return record.doc_kind === kind && (!record.rin || record.rin === rin);
}

export async function findSubmission(
  internalId: string,
  owner: DocumentOwner,
): Promise<Submission | undefined> {
  const own = (await loadSubmitted()).filter((one) => isOwned(one, owner));
  return (
    own.find((one) => one.internalId === internalId) ??
    own.find((one) => isSameNumber(one.internalId, internalId))
  );
}

/** Writes new records in one step, each in place of the same document's older one. */
export function putSubmissions(
  documents: readonly { internalId: string; record: SubmittedRecord }[],
  owner: DocumentOwner,
): Promise<Submission[]> {
  return changeRecords((records) =>
    documents.map(({ internalId, record }) => {
      const key = keyFor(records, internalId, owner);
      const named = key === internalId ? {} : { internal_id: internalId };
      const owned: SubmittedRecord = { ...record, rin: owner.rin, doc_kind: owner.kind, ...named };
      records.set(key, owned);
      return { key, internalId, record: owned };
    }),
  );
}

/**
 * Changes fields of records in one step, on disk and in the submissions given. A record that another
 * attempt has replaced meanwhile stays as it is: the old attempt's verdict must not fall on the new one. One that
 * was dropped stays away: its invoice is being entered anew.
 */
export function changeSubmissions(
  submissions: readonly Submission[],
  patch: Partial<SubmittedRecord>,
): Promise<void> {
  return changeRecords((records) => {
    for (const { key, record } of submissions) {
      const stored = records.get(key);
      if (stored && isSameAttempt(stored, record)) records.set(key, { ...stored, ...patch });
      Object.assign(record, patch);
    }
  });
}

/**
 * Only where it is certain that the portal took nothing: the documents may then be entered again. The record
 * of an attempt that has begun since stays.
 */
export function dropSubmissions(submissions: readonly Submission[]): Promise<void> {
  return changeRecords((records) => {
    for (const { key, record } of submissions) {
      const stored = records.get(key);
      if (stored && isSameAttempt(stored, record)) records.delete(key);
    }
  });
}

function isSameAttempt(stored: SubmittedRecord, known: SubmittedRecord): boolean {
  return stored.uuid === known.uuid && stored.call?.id === known.call?.id;
}

/** Moves a dead attempt out of the way of the next one. */
export async function archiveSubmission(
  submission: Submission,
  reason: DeadAttempt['reason'],
): Promise<void> {
  const { uuid = '', final = '', ver = '', at = 0, deadCopies, previous } = submission.record;
  const known = { uuid, deadCopies, previous, final, ver, at };
  const attempt = { internal_id: submission.internalId, reason, ...known };
  await changeRecord(KEY_SUBMITTED_HISTORY, (history = []) =>
    [...history, { ...attempt, dropped_at: Date.now() }].slice(-SUBMITTED_HISTORY_KEEP),
  );
  await dropSubmissions([submission]);
}

/**
 * Adds what another state of this device, or another device, knew. Where both know a document, this one's record
 * stays, unless one of them knows that its attempt is over, and the other has the next one, or another sale of its number.
 */
export async function restoreSubmissions(
  given: Readonly<Record<string, SubmittedRecord>>,
  givenDead: readonly DeadAttempt[],
): Promise<void> {
  const history = await changeRecord(KEY_SUBMITTED_HISTORY, (known = []) => {
    const all = new Map([...givenDead, ...known].map((attempt) => [attempt.uuid, attempt]));
    return [...all.values()].sort((a, b) => a.dropped_at - b.dropped_at).slice(-SUBMITTED_HISTORY_KEEP);
  });
  // A record that is still to get its id is none of these.
  const dead = new Set([...(history ?? []), ...givenDead].map(({ uuid }) => uuid).filter(Boolean));
  await changeRecords((records) => {
    const known = new Map<string, SubmittedRecord[]>();
    for (const { internalId, record } of submissionsOf(records))
      known.set(internalId, [...(known.get(internalId) ?? []), record]);
    for (const { internalId, record } of submissionsOf(Object.entries(given))) {
      // A record that names no company counts for each.
      const isKnown = known
        .get(internalId)
        ?.some(
          ({ doc_kind, rin, uuid = '', final }) =>
            doc_kind === record.doc_kind &&
            (!rin || !record.rin || rin === record.rin) &&
            !dead.has(uuid) &&
            !(final === 'invalid' && isAwaitingVerdict({ record }) && record.uuid !== uuid),
        );
      if (isKnown || dead.has(record.uuid ?? '')) continue;
      const key = keyFor(records, internalId, { rin: record.rin ?? '', kind: record.doc_kind });
      records.set(key, key === internalId ? record : { ...record, internal_id: internalId });
    }
  });
}

/** The portal's ids of a document's attempts that were moved out of the way. */
export async function deadAttempts(internalId: string): Promise<string[]> {
  const history = (await storedRecord(KEY_SUBMITTED_HISTORY)) ?? [];
  const dead = history.filter((attempt) => isSameNumber(attempt.internal_id, internalId));
  return [...new Set(dead.flatMap(({ uuid, deadCopies = [] }) => [uuid, ...deadCopies]))];
}

/** Documents that the queue's owner knows of and the portal hasn't judged yet. */
export function isAwaitingVerdict({ record }: Pick<Submission, 'record'>): boolean {
  const { state, reported, final, doc_kind, judged } = record;
  const isOpen = !final || (final === 'valid' && doc_kind === 'receipt' && !judged);
  return state === 'submitted' && reported === true && isOpen;
}

/** Those of them that are young enough to be asked about again and again. */
export function watchedSubmissions(submissions: readonly Submission[], now = Date.now()): Submission[] {
  return submissions.filter(
    (one) => isAwaitingVerdict(one) && isRecent(one.record.at || 0, STATUS_WATCH_MAX_MS, now),
  );
}

/** How many invoices the run still speaks of as being looked into; receipts go beside them. */
export function pendingInvoices(submissions: readonly Submission[]): number {
  return watchedSubmissions(submissions).filter(({ record }) => !record.doc_kind).length;
}

function changeRecords<T>(change: (records: Map<string, SubmittedRecord>) => T): Promise<T> {
  return inTurn(async () => {
    const records = new Map(Object.entries((await storedRecord(KEY_SUBMITTED)) ?? {}));
    const outcome = change(records);
    await storageSet(localArea(), { [KEY_SUBMITTED]: Object.fromEntries(newest(records)) });
    return outcome;
  });
}

/** A record that still waits for something goes last: a clock that was set back makes new ones look old. */
function newest(records: Map<string, SubmittedRecord>): [string, SubmittedRecord][] {
  const entries = [...records];
  if (entries.length <= SUBMITTED_KEEP) return entries;
  const isOpen = ({ final, problem }: SubmittedRecord) => Number(!final || Boolean(problem));
  const oldestFirst = [...entries].sort(([, a], [, b]) => isOpen(a) - isOpen(b) || (a.at || 0) - (b.at || 0));
  const dropped = new Set(oldestFirst.slice(0, entries.length - SUBMITTED_KEEP).map(([key]) => key));
  return entries.filter(([key]) => !dropped.has(key));
}

/** The document's number, unless another owner's record stands there. */
function keyFor(records: Map<string, SubmittedRecord>, internalId: string, owner: DocumentOwner): string {
  const keys = [internalId, `${internalId}\n${owner.rin}${owner.kind ?? ''}`];
  const isFree = (key: string) => {
    const record = records.get(key);
    return !record || isOwned({ key, internalId, record }, owner);
  };
  return keys.find(isFree) ?? keys[1]!;
}
