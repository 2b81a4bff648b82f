import { digitsOf } from '../../shared/typed-figure';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { textIn } from '../normalize/lookup';

/** By what a document is known again; a key that cannot be formed is empty and matches nothing. */
export interface DocumentKeys {
  uuid: string;
  internal: string;
  signature: string;
  loose: string;
}

export function keysOf(doc: LedgerDocument): DocumentKeys {
  const number = textIn(doc.internalId).toLowerCase();
  const sort = `${textIn(doc.direction) || 'sale'}|${textIn(doc.kind) || 'invoice'}`;
  const day = textIn(doc.dateIssued).slice(0, 10);
  const total = (doc.totalAmount || 0).toFixed(2);
  return {
    uuid: uuidOf(doc),
    internal: number && `${sort}|${number}|${digitsOf(doc.counterpartyRin)}`,
    signature: number || day ? [doc.direction, doc.kind, number, day, total].join('|') : '',
    loose: number && `${sort}|${number}`,
  };
}

export const uuidOf = ({ uuid }: Pick<LedgerDocument, 'uuid'>): string => textIn(uuid).toLowerCase();

/** A row that tells too little to be a document of its own. */
export function isThin(doc: LedgerDocument): boolean {
  return !(doc.totalAmount > 0) || !doc.counterpartyRin || !doc.dateIssued;
}
