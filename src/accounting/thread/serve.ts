import type { CompanyBooks } from '../records';
import { archiveOf } from './archived-documents';
import { BOOKS_CLOSED } from './closed';
import { type OpenBooks, openBooks } from './open-books';
import { outlineOf } from './outline';
import { QUESTIONS, type Question } from './questions';

/** The books of one load of a page. Further loads of the same page have higher numbers. */
interface OpenRequest {
  id: number;
  open: number;
  taxNumber: string;
  records: CompanyBooks;
}

interface AskRequest {
  id: number;
  ask: Question;
  choices: unknown;
  /** The load whose books answer. */
  load: number;
}

export type ThreadRequest = OpenRequest | AskRequest;
export type ThreadReply = { id: number; answer: unknown } | { id: number; error: string };

export interface Port {
  onmessage: ((event: MessageEvent<ThreadRequest>) => unknown) | null;
  postMessage(reply: ThreadReply): void;
}

/** Answers one page. */
export function serveBooks(port: Port): void {
  const loads = new Map<number, Promise<OpenBooks>>();

  async function answerTo(request: ThreadRequest): Promise<unknown> {
    if ('open' in request) {
      const { open, taxNumber, records } = request;
      const documents = archiveOf(taxNumber).documents();
      const books = documents.then((docs) => openBooks(taxNumber, docs, records));
      loads.set(open, books);
      return outlineOf(await books);
    }
    const { load, ask, choices } = request;
    const opened = loads.get(load);
    if (!opened) throw new Error(BOOKS_CLOSED);
    const books = await opened;
    // The page shows this load's books now, and asks no earlier ones again.
    for (const earlier of loads.keys()) if (earlier < load) loads.delete(earlier);
    return QUESTIONS[ask](books, choices as never);
  }

  port.onmessage = async ({ data }) => {
    const { id } = data;
    try {
      port.postMessage({ id, answer: await answerTo(data) });
    } catch (failure) {
      port.postMessage({ id, error: String(failure) });
    }
  };
}
