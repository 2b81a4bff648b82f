import { randomUUID } from 'node:crypto';
import type { Route } from './gateway';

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
  buyer: string;
  buyerId: string;
  total: number;
  /** Empty for documents that tests put there. */
  signature: string;
  signedText: string;
}

export function sentDocument(internalId: string, changes: Partial<SentDocument> = {}): SentDocument {
  return {
    uuid: randomUUID().replaceAll('-', '').toUpperCase().slice(0, 26),
    longId: randomUUID().replaceAll('-', '').repeat(2).toUpperCase(),
    internalId,
    status: 'Submitted',
    submissionUUID: randomUUID().replaceAll('-', '').toUpperCase().slice(0, 26),
    issuerId: '123456789',
    documentStatusReason: '',
    validationSteps: [],
    submittedAt: Date.now(),
    buyer: '',
    buyerId: '',
    total: 0,
    signature: '',
    signedText: '',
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
  /** How long the list of recent documents lags behind. */
  lagMs = 0;

  /** The documents as they stand now, newest first. */
  look(): SentDocument[] {
    for (const one of this.all)
      if (one.status === 'Submitted' && Date.now() - one.submittedAt >= this.validAfterMs)
        one.status = 'Valid';
    return this.all.toReversed();
  }

  readonly routes: readonly Route[] = [
    {
      method: 'GET',
      path: /^documents\/recent$/,
      answer: ({ query }) => {
        const { InternalId } = query;
        // The real list finds parts of a number, too.
        const found = this.look().filter(
          ({ internalId, submittedAt }) =>
            (!InternalId || internalId.includes(InternalId)) && Date.now() - submittedAt >= this.lagMs,
        );
        return found.length ? { body: { result: found.map(listed) } } : { status: 204 };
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
        const { validationSteps, status } = found;
        return { body: { ...listed(found), validationResults: { status, validationSteps } } };
      },
    },
    {
      method: 'PUT',
      path: /^documents\/state\/(\w+)\/state$/,
      answer: ({ json }, [uuid]) => {
        const found = this.all.find((one) => one.uuid === uuid);
        if (found?.status !== 'Valid') return { status: 400, body: { error: { message: 'Not valid' } } };
        found.status = 'Cancelled';
        found.documentStatusReason = (json as { reason: string }).reason;
        return { body: true };
      },
    },
  ];
}

/** As lists show a document; one that tests put there names neither buyer nor total. */
const listed = (document: SentDocument) => {
  const { validationSteps: _, signature, signedText: _text, buyer, buyerId, total, ...shown } = document;
  return signature ? { ...shown, receiverName: buyer, receiverId: buyerId, total } : shown;
};
