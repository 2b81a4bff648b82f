import { randomUUID } from 'node:crypto';
import type { Answer, WorldRequest } from '../../system';
import type { Route } from './gateway';

const DAY_MS = 24 * 60 * 60_000;
/** How long the list of recent documents knows one. */
const RECENT_MS = 30 * DAY_MS;
/** The search takes no more days at once. */
const LONGEST_RANGE_MS = 30 * DAY_MS;
const OWNER = '123456789';

/** A document that stands on the portal. */
export interface SentDocument {
  uuid: string;
  longId: string;
  internalId: string;
  status: 'Submitted' | 'Valid' | 'Invalid' | 'Rejected' | 'Cancelled';
  submissionUUID: string;
  issuerId: string;
  documentStatusReason: string;
  /** What the document's validation found, as the portal tells it. */
  validationSteps: readonly object[];
  submittedAt: number;
  dateTimeIssued: string;
  typeName: string;
  buyer: string;
  buyerId: string;
  total: number;
  /** Empty for documents that tests put there. */
  signature: string;
  signedText: string;
  /** As it was submitted, which only the document's own pages give. */
  document: string;
}

export function sentDocument(internalId: string, changes: Partial<SentDocument> = {}): SentDocument {
  return {
    uuid: randomUUID().replaceAll('-', '').toUpperCase().slice(0, 26),
    longId: randomUUID().replaceAll('-', '').repeat(2).toUpperCase(),
    internalId,
    status: 'Submitted',
    submissionUUID: randomUUID().replaceAll('-', '').toUpperCase().slice(0, 26),
    issuerId: OWNER,
    documentStatusReason: '',
    validationSteps: [],
    submittedAt: Date.now(),
    dateTimeIssued: new Date().toISOString(),
    typeName: 'i',
    buyer: '',
    buyerId: '',
    total: 0,
    signature: '',
    signedText: '',
    document: '',
    ...changes,
  };
}

/** The documents on the portal, received ones included, and its drafts. */
export class SentDocuments {
  all: SentDocument[] = [];
  drafts: { internalId: string }[] = [];
  /** What becomes of documents that are submitted from now on. */
  verdict: SentDocument['status'] = 'Submitted';
  /** After this time the portal finds a submitted document valid by itself. */
  validAfterMs = Number.POSITIVE_INFINITY;
  /** How long after its submission a document can be cancelled. */
  cancellableMs = Number.POSITIVE_INFINITY;
  /** How long the lists lag behind. */
  lagMs = 0;
  /** What the list of recent documents makes of a wanted number. */
  numberFilter: 'parts' | 'exact' | 'never' | 'ignored' = 'parts';
  /** A page holds no more rows, however many are wanted. */
  mostRows = 100;
  /** Whether lists tell how many rows and pages they have. */
  isCounted: boolean = true;

  /** The documents as they stand now, newest first. */
  look(): SentDocument[] {
    for (const one of this.all)
      if (one.status === 'Submitted' && Date.now() - one.submittedAt >= this.validAfterMs)
        one.status = 'Valid';
    return this.all.toReversed();
  }

  /** What the lists have by now. */
  listed(): SentDocument[] {
    return this.look().filter(({ submittedAt }) => Date.now() - submittedAt >= this.lagMs);
  }

  readonly routes: readonly Route[] = [
    {
      method: 'GET',
      path: /^documents\/recent$/,
      answer: ({ query }) => {
        const { InternalId } = query;
        const found = this.listed().filter(
          ({ internalId, submittedAt }) =>
            (!InternalId || this.isMeant(internalId, InternalId)) && Date.now() - submittedAt < RECENT_MS,
        );
        return this.page(found, query);
      },
    },
    {
      method: 'GET',
      path: /^documents\/search$/,
      // Those of the past answer where none of these is meant.
      answer: ({ query }) => {
        const [from, to] = [query.issueDateFrom, query.issueDateTo].map((day) => Date.parse(day ?? ''));
        if (query.direction !== 'Sent' || !(to! - from! < LONGEST_RANGE_MS)) return undefined;
        const found = this.listed().filter(({ issuerId, dateTimeIssued }) => {
          const issued = Date.parse(dateTimeIssued);
          // The last day counts up to its beginning.
          return issuerId === OWNER && issued >= from! && issued <= to!;
        });
        return found.length ? this.page(found, query) : undefined;
      },
    },
    {
      method: 'GET',
      path: /^documents\/drafts$/,
      answer: ({ query }) => {
        const size = Number(query.Ps);
        const start = (Number(query.Pn) - 1) * size;
        return { body: { result: this.drafts.slice(start, start + size) } };
      },
    },
    {
      method: 'GET',
      path: /^documents\/(\w+)\/(raw|details)$/,
      answer: (_request, [uuid]) => {
        const found = this.all.find((one) => one.uuid === uuid);
        if (!found) return undefined;
        const { validationSteps, status, document } = found;
        const whole = { ...shown(found), ...(document && { document }) };
        return { body: { ...whole, validationResults: { status, validationSteps } } };
      },
    },
    {
      method: 'PUT',
      path: /^documents\/state\/(\w+)\/state$/,
      answer: ({ json }, [uuid]) => {
        const found = this.all.find((one) => one.uuid === uuid);
        if (!found || !this.isCancellable(found))
          return { status: 400, body: { error: { message: 'Not valid, or too old' } } };
        found.status = 'Cancelled';
        found.documentStatusReason = (json as { reason: string }).reason;
        return { body: true };
      },
    },
  ];

  isCancellable({ status, submittedAt }: SentDocument): boolean {
    return status === 'Valid' && Date.now() - submittedAt < this.cancellableMs;
  }

  private isMeant(internalId: string, wanted: string): boolean {
    if (this.numberFilter === 'parts') return internalId.includes(wanted);
    return this.numberFilter === 'exact' ? internalId === wanted : this.numberFilter === 'ignored';
  }

  private page(found: readonly SentDocument[], query: WorldRequest['query']): Answer {
    const size = Math.min(Number(query.pageSize ?? 10), this.mostRows);
    const first = (Number(query.pageNo ?? 1) - 1) * size;
    const rows = found.slice(first, first + size);
    if (rows.length === 0) return { status: 204 };
    const metadata = { totalPages: Math.ceil(found.length / size), totalCount: found.length };
    return { body: { result: rows.map(shown), metadata: this.isCounted ? metadata : undefined } };
  }
}

/** As lists show a document; one that tests put there names neither buyer nor total. */
const shown = (document: SentDocument) => {
  const {
    validationSteps,
    signature,
    signedText,
    document: whole,
    buyer,
    buyerId,
    total,
    ...told
  } = document;
  const rest = { ...told, dateTimeReceived: new Date(document.submittedAt).toISOString() };
  return signature ? { ...rest, receiverName: buyer, receiverId: buyerId, total } : rest;
};
