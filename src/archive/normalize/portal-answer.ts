import { type Fields, fieldsOf, isFields } from '../../shared/records';
import { embeddedDocument } from './embedded-document';
import { firstIn } from './lookup';

/** The nested records of one answer of the portal, in each of which a value may stand. */
export interface PortalAnswer {
  answer: Fields;
  root: Fields;
  summary: Fields;
  embedded: Fields;
  issuer: unknown;
  receiver: unknown;
}

export function portalAnswer(given: unknown): PortalAnswer {
  const answer = fieldsOf(given);
  const root = [answer.result, answer.data].find(isFields) ?? answer;
  const summary = [root.source, root.documentSummary, root.receipt].find(isFields) ?? root;
  const embedded =
    embeddedDocument(summary.document ?? root.document) ?? embeddedDocument(answer.document) ?? {};
  const party = (name: string) => firstIn([summary, name], [embedded, name], [answer, name]);
  return { answer, root, summary, embedded, issuer: party('issuer'), receiver: party('receiver') };
}
