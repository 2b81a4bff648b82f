/*
 * Reads the account server's answers into typed threads, messages and files, trusting no field:
 * texts are cut to a length, times go through timeOf, and unknown words get a fallback. parseList
 * and parseThread are the ways in for whole answers and give null unless ok is true. Both reach
 * readThread, which builds on shortThread, so a thread has the same id rule and limits wherever it
 * is named. Entries of a list that cannot be read are dropped without failing the rest.
 */
import { type Fields, fieldsOf, isFields, listOf, numberOf, textOf } from '../../shared/records';
import { cut } from '../../shared/text';
import { isId } from '../records';
import { isRequestType, type RequestType } from '../request/form';
import { timeOf } from './dates';

/** Whose turn it is; the account server decides. */
export const STATES = ['awaiting_staff', 'awaiting_user', 'closed'] as const;
/**
 * Unknown is kept out of STATES, so stateOf can never return it and each caller picks its own
 * fallback.
 */
export type ThreadState = (typeof STATES)[number] | 'unknown';

/** A thread as failures and answers to a send name it. */
export interface ShortThread {
  id: string;
  ref: string;
  title: string;
  type: RequestType;
  state: ThreadState;
}

export interface SupportThread extends ShortThread {
  /** Where the request was written. */
  source: 'site' | 'extension' | '';
  /**
   * This and the other times are null when the server sent none or one in another form.
   */
  createdAt: string | null;
  updatedAt: string | null;
  lastStaffAt: string | null;
  lastUserAt: string | null;
  unread: boolean;
  /** False on a member's thread that the company's owner sees; only such a one names its requester. */
  mine: boolean;
  requesterEmail: string;
  requesterName: string;
}

export interface SupportAttachment {
  id: string;
  name: string;
  mime: string;
  bytes: number;
}

export interface SupportMessage {
  id: string;
  author: 'user' | 'staff';
  body: string;
  createdAt: string | null;
  mine: boolean;
  authorEmail: string;
  files: readonly SupportAttachment[];
}

export interface SupportList {
  threads: readonly SupportThread[];
  /** The user's own request that is open now: there can be only one. */
  openThread: SupportThread | null;
  /**
   * Null when the answer has no company; members is at least 1 otherwise.
   */
  company: { name: string; members: number } | null;
}

export interface SupportThreadDetail {
  thread: SupportThread;
  messages: readonly SupportMessage[];
  /**
   * Empty when the server sent a word that is not listed here.
   */
  turn: 'you' | 'wait' | 'reopen' | 'blocked' | '';
  /**
   * Left out when the server did not say; threadModel treats that differently from false.
   */
  canReply?: boolean;
}

/** What the account server sent, field by field; null for what is no list. */
export function parseList(body: unknown): SupportList | null {
  const { ok, threads, open_thread, company } = fieldsOf(body);
  if (ok !== true) return null;
  const { name, members } = fieldsOf(company);
  // Members is rounded down and kept at 1 or more: 2.9 gives 2, 0 gives 1, and a missing number
  // gives 1.
  return {
    threads: readAll(threads, readThread),
    openThread: readThread(open_thread),
    company: isFields(company)
      ? { name: cut(textOf(name), 120), members: Math.max(1, Math.floor(numberOf(members) ?? 1)) }
      : null,
  };
}

export function parseThread(body: unknown): SupportThreadDetail | null {
  const fields = fieldsOf(body);
  // Either a failed answer or a thread without a valid id leaves nothing to show, so both end in
  // null below.
  const thread = fields.ok === true && readThread(fields.thread);
  if (!thread) return null;
  const { turn, can_reply } = fields;
  // The spread adds canReply only for a real boolean; spreading false adds no key at all.
  return {
    thread,
    messages: readAll(fields.messages, readMessage),
    turn: turn === 'you' || turn === 'wait' || turn === 'reopen' || turn === 'blocked' ? turn : '',
    ...(typeof can_reply === 'boolean' && { canReply: can_reply }),
  };
}

export function shortThread(given: unknown): ShortThread | null {
  const { id, ref, title, type, state } = fieldsOf(given);
  // The id is the one field without a fallback.
  if (!isId(id)) return null;
  return {
    id,
    ref: cut(textOf(ref), 40),
    title: cut(textOf(title), 200),
    type: isRequestType(type) ? type : 'request',
    state: stateOf(state) ?? 'unknown',
  };
}

export function stateOf(value: unknown): (typeof STATES)[number] | undefined {
  return STATES.find((state) => state === value);
}

function readThread(given: unknown): SupportThread | null {
  const short = shortThread(given);
  if (!short) return null;
  const fields = fieldsOf(given);
  const { source } = fields;
  // A thread counts as the user's own unless the server says false. A message is the other way
  // round: it needs an explicit true.
  const mine = fields.mine !== false;
  return {
    ...short,
    source: source === 'site' || source === 'extension' ? source : '',
    createdAt: timeOf(fields.created_at),
    updatedAt: timeOf(fields.updated_at),
    lastStaffAt: timeOf(fields.last_staff_at),
    lastUserAt: timeOf(fields.last_user_at),
    unread: fields.unread === true,
    mine,
    requesterEmail: mine ? '' : cut(textOf(fields.requester_email), 200),
    requesterName: mine ? '' : cut(textOf(fields.requester_name), 120),
  };
}

function readMessage({
  id,
  author,
  body,
  created_at,
  mine,
  author_email,
  files,
}: Fields): SupportMessage | null {
  // The author has no fallback, because a guess would put words in the wrong mouth.
  if (author !== 'user' && author !== 'staff') return null;
  return {
    id: cut(textOf(id), 64),
    author,
    body: cut(textOf(body), 8000),
    createdAt: timeOf(created_at),
    mine: mine === true,
    authorEmail: cut(textOf(author_email), 200),
    files: readAll(files, readAttachment),
  };
}

/**
 * Needs a valid id, unlike a message, whose id is only cut to length.
 */
function readAttachment({ id, name, mime, bytes }: Fields): SupportAttachment | null {
  if (!isId(id)) return null;
  return {
    id,
    name: cut(textOf(name), 120) || 'screenshot',
    mime: cut(textOf(mime), 40),
    bytes: numberOf(bytes) ?? 0,
  };
}

/** Drops what cannot be read. */
function readAll<T>(given: unknown, read: (fields: Fields) => T | null): T[] {
  // Each entry goes through fieldsOf first, so a reader can take fields apart even when the entry
  // was null.
  return listOf(given)
    .map((one) => read(fieldsOf(one)))
    .filter((one) => one !== null);
}
