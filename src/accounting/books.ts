import { readStamp } from '../archive/archive';
import { archiveOwner, ownerOfArchiveKey } from '../archive/archive-records';
import type { MonthReadings } from '../archive/month-readings';
import { Q_ITEM_KEYS } from '../queue/records';
import { readCompanies } from './companies';
import {
  BOOKS,
  type BooksField,
  type CompanyBooks,
  type CompanyEntry,
  KEY_COMPANIES,
  readBooks,
  settingsOf,
} from './records';
import { areOutdated } from './refused-sales';
import { BOOKS_CLOSED } from './thread/closed';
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
  readings: MonthReadings;
  /** When each month was last asked for, and from which day on all e-receipts are here, where the portal gives the latest alone. */
  attempts: MonthReadings;
  receiptsSince: string;
  statusSchemaVersion: number;
  /** Whether a record that has changed says something else than these books. */
  isOutdatedBy(key: string, record: unknown): boolean;
  /** Each question is asked once with the same choices, unless it failed. */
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
  const company = list.find(({ rin }) => rin === chosen)!;
  const [records, stamp] = await Promise.all([readBooks(chosen, company.kind), readStamp(chosen)]);
  const archiveVersion = JSON.stringify(stamp ?? null);
  const isOutdatedBy = (key: string, record: unknown) => {
    if (key === KEY_COMPANIES) return true;
    const owner = ownerOfArchiveKey(key);
    if (owner === archiveOwner(chosen)) return JSON.stringify(record) !== archiveVersion;
    if (owner) return !list.some(({ rin }) => rin === owner);
    if (Q_ITEM_KEYS.some((part) => part === key))
      return areOutdated(records.refusedSales, records.manualDocs, record);
    const field = FIELDS.find((known) => key === `${BOOKS[known]}${chosen}`);
    const stored = field === 'prefs' ? settingsOf(record, company.kind, records.sapSnapshot) : record;
    return field !== undefined && JSON.stringify(stored) !== JSON.stringify(records[field]);
  };
  const open = () => call({ open: load, taxNumber: chosen, records });
  const outline = await open();
  return {
    company,
    companies: list,
    records,
    outline: outline as Outline,
    syncedAt: stamp?.syncedAt ?? 0,
    readings: stamp?.readings ?? {},
    attempts: stamp?.attempts ?? {},
    receiptsSince: stamp?.receiptsSince ?? '',
    statusSchemaVersion: stamp?.statusSchemaVersion ?? 0,
    isOutdatedBy,
    ...questionsTo(load, call, open),
  };
}

const FIELDS = Object.keys(BOOKS) as BooksField[];

/** Each key press in a search is a question of its own. */
const KEPT_ANSWERS = 30;

function questionsTo(
  load: number,
  call: CallThread,
  open: () => Promise<unknown>,
): Pick<Books, 'ask' | 'answered'> {
  const asked = new Map<string, { promise: Promise<unknown>; outcome?: Answered<unknown> }>();
  // What is due depends on the date.
  const keyOf = (question: Question, choices: unknown) =>
    JSON.stringify([new Date().toDateString(), question, choices]);
  const answerTo = async (question: Question, choices: unknown) => {
    const request = { ask: question, choices, load };
    try {
      return await call(request);
    } catch (failure) {
      if (!String(failure).includes(BOOKS_CLOSED)) throw failure;
      // Another company's are open there by now, or it is another thread.
      open().catch(() => undefined);
      return call(request);
    }
  };
  return {
    ask(question, choices) {
      const key = keyOf(question, choices);
      const known = asked.get(key);
      // Whoever asks again after a failure wants another try.
      if (known && !(known.outcome && 'failed' in known.outcome)) return known.promise as never;
      const promise = answerTo(question, choices);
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
