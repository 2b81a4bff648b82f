import { readStamp } from '../archive/archive';
import { archiveOwner, ownerOfArchiveKey } from '../archive/archive-records';
import { readCompanies } from './companies';
import { BOOKS, type CompanyBooks, type CompanyEntry, KEY_COMPANIES, readBooks } from './records';
import type { Outline } from './thread/outline';
import type { AnswerOf, ChoicesOf, Question } from './thread/questions';
import type { ThreadRequest } from './thread/serve';

type Unnumbered<R> = R extends unknown ? Omit<R, 'id'> : never;
export type CallThread = (request: Unnumbered<ThreadRequest>) => Promise<unknown>;

/** A company's books as they were at one moment; a later load gives others. */
export interface Books {
  company: CompanyEntry;
  companies: readonly CompanyEntry[];
  records: CompanyBooks;
  outline: Outline;
  /** When the portal's documents were last read; 0 for never. */
  syncedAt: number;
  statusSchemaVersion: number;
  /** Whether a record that has changed says something else than these books. */
  isOutdatedBy(key: string, record: unknown): boolean;
  /** Each question is asked once with the same choices. */
  ask<Q extends Question>(question: Q, choices: ChoicesOf<Q>): Promise<AnswerOf<Q>>;
  /** The answer, or that there will be none; undefined while it is on its way. */
  answered<Q extends Question>(question: Q, choices: ChoicesOf<Q>): Answered<AnswerOf<Q>> | undefined;
}

type Answered<A> = { answer: A } | { failed: true };

/**
 * Reads a company's books whole, so that no two companies mix. Resolves null when a later load has begun
 * meanwhile, and rejects when something could not be read: what was shown before then stays.
 */
export type LoadBooks = (taxNumber: string, first?: boolean) => Promise<Books | null>;

export function booksLoader(call: CallThread): LoadBooks {
  let latest = 0;
  return async (taxNumber, first) => {
    const load = ++latest;
    try {
      const books = await read(taxNumber, load, call, first);
      return load === latest ? books : null;
    } catch (failure) {
      if (load !== latest) return null;
      throw failure;
    }
  };
}

async function read(taxNumber: string, load: number, call: CallThread, first?: boolean): Promise<Books> {
  const { list, chosen } = await readCompanies(taxNumber, first);
  const [records, stamp] = await Promise.all([readBooks(chosen), readStamp(chosen)]);
  const archiveVersion = JSON.stringify(stamp ?? null);
  const isOutdatedBy = (key: string, record: unknown) => {
    if (key === KEY_COMPANIES) return true;
    const owner = ownerOfArchiveKey(key);
    if (owner === archiveOwner(chosen)) return JSON.stringify(record) !== archiveVersion;
    if (owner) return !list.some(({ rin }) => rin === owner);
    const field = FOLLOWED.find((known) => key === `${BOOKS[known]}${chosen}`);
    return field !== undefined && JSON.stringify(record) !== JSON.stringify(records[field]);
  };
  const outline = await call({ open: load, taxNumber: chosen, records });
  return {
    company: list.find(({ rin }) => rin === chosen) ?? { rin: chosen, name: '', kind: '' },
    companies: list,
    records,
    outline: outline as Outline,
    syncedAt: stamp?.syncedAt ?? 0,
    statusSchemaVersion: stamp?.statusSchemaVersion ?? 0,
    isOutdatedBy,
    ...questionsTo(load, call),
  };
}

/** What other pages and the worker change while the books are open. Settings are taken in with the next load. */
const FOLLOWED = [
  'manualDocs',
  'expenses',
  'assets',
  'whtEntries',
  'whtOverrides',
  'payments',
  'employees',
  'filings',
  'sapSnapshot',
  'sapAlertState',
] as const;

/** Each key press in a search is a question of its own. */
const KEPT_ANSWERS = 30;

function questionsTo(load: number, call: CallThread): Pick<Books, 'ask' | 'answered'> {
  const asked = new Map<string, { promise: Promise<unknown>; outcome?: Answered<unknown> }>();
  // What is due depends on the date.
  const keyOf = (question: Question, choices: unknown) =>
    JSON.stringify([new Date().toDateString(), question, choices]);
  return {
    ask(question, choices) {
      const key = keyOf(question, choices);
      const known = asked.get(key);
      if (known) return known.promise as never;
      const promise = call({ ask: question, choices, load });
      const entry: { promise: Promise<unknown>; outcome?: Answered<unknown> } = { promise };
      asked.set(key, entry);
      if (asked.size > KEPT_ANSWERS) asked.delete(asked.keys().next().value!);
      promise.then(
        (answer) => {
          entry.outcome = { answer };
        },
        () => {
          entry.outcome = { failed: true };
        },
      );
      return promise as never;
    },
    answered: (question, choices) => asked.get(keyOf(question, choices))?.outcome as never,
  };
}
