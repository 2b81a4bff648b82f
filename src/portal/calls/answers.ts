import { type Fields, fieldsOf } from '../../shared/records';
import { asText } from '../../shared/text';

/** Why a call could not be made, or its page gave nothing back. */
export type NoPortalAnswer =
  | { state: 'no_token' }
  /** The page's login ends within the minute. */
  | { state: 'expired'; exp: number }
  | { state: 'error'; status: 0; error: string }
  /** The function did not run in the tab: it is gone, or not on the portal. */
  | { execFailed: true; detail?: string };

/** The answer of one call of the portal; callers test its members. */
export type PortalResult = Partial<{
  status: number;
  /** Null when the answer is not JSON; `text` then holds its beginning. */
  body: unknown;
  text: string;
  /** The request failed, was blocked or took too long. */
  network: true;
  error: string;
  state: 'no_token' | 'expired' | 'error';
  exp: number;
  execFailed: true;
  detail: string;
  /** The page stands still; it may go on later. */
  isStuck: true;
  /** The call had not left its page, and never will. */
  recalled: true;
}>;

export interface LoggedIn {
  state: 'ok';
  /** End of the login in seconds since the epoch; 0 when the page gives none. */
  exp: number;
  /** Digits of the taxpayer's registration number; may be empty. */
  taxRin: string;
  /** The login's branch numbers, comma-separated; null allows every branch. */
  branches: string | null;
}

export type PortalSession = LoggedIn | NoPortalAnswer;

export function isLoggedIn(session: PortalSession): session is LoggedIn {
  return 'state' in session && session.state === 'ok';
}

/** One document of a portal list; a field that the portal left out is an empty text. */
export interface PortalDocInfo {
  internalId: string;
  uuid: string;
  longId: string;
  status: string;
  submissionUuid: string;
  reason: string;
}

/** The value itself when it is a list, else the first of its members of these names that is one. */
export function firstArray(body: unknown, keys: readonly string[]): readonly unknown[] | null {
  if (Array.isArray(body)) return body;
  const fields = fieldsOf(body);
  return keys.map((key) => fields[key]).find(Array.isArray) ?? null;
}

/** Whether a text is an id that the portal gave a document. */
export function isPortalId(text: string): boolean {
  return /^(?=.*[A-Z])[A-Z0-9]{20,}$/i.test(text);
}

/** The portal's id of a document, also out of the address of its page. */
export function portalIdIn(text: string): string {
  return /[A-Z0-9]{20,}/i.exec(text)?.[0] ?? text.trim();
}

/** The documents of a portal list; null for a shape that the system doesn't know. */
export function extractDocs(body: unknown): readonly unknown[] | null {
  return firstArray(body, ['result', 'documents', 'items', 'data', 'content']);
}

/** The first of the members that holds something, as text. */
export function docField(document: Fields, names: readonly string[]): string {
  return names.map((name) => asText(document[name])).find((text) => text !== '') ?? '';
}

export function portalDocInfo(document: unknown): PortalDocInfo {
  const fields = fieldsOf(document);
  return {
    internalId: docField(fields, ['internalId', 'internalID']),
    uuid: docField(fields, ['uuid', 'documentUUID', 'documentUuid']),
    longId: docField(fields, ['longId', 'longID']),
    status: docField(fields, ['status', 'documentStatus']),
    submissionUuid: docField(fields, ['submissionUUID', 'submissionUuid', 'submissionId']),
    reason: docField(fields, ['statusReason', 'documentStatusReason', 'reason']),
  };
}

/** The list that a call answered; null when it failed or its shape is unknown. */
export function portalList(answer: PortalResult): readonly unknown[] | null {
  if (answer.status === 204) return [];
  return answer.status === 200 ? extractDocs(answer.body) : null;
}
