import { ACCOUNT_SERVER } from '../../shared/settings';
import { asText } from '../../shared/text';

/** Control and other invisible characters; line feeds and tabs, joiners and direction marks are writing. */
const STRIP = /(?![\t\n])[\p{Cc}\u00AD\u2028-\u202E\u2060-\u206F\uFEFF]/gu;

/** As the account server counts: an emoji is one. */
export function length(text: unknown): number {
  return [...asText(text)].length;
}

/** What the owner typed, as it is counted and sent: on one line, or with its paragraphs. */
export function clean(text: unknown, multiline = false): string {
  const typed = asText(text).replace(/\r\n?/g, '\n');
  if (!multiline) return typed.replace(STRIP, ' ').replace(/\s+/g, ' ').trim();
  return typed
    .replace(STRIP, '')
    .replace(/(?<![ \t])[ \t]+\n/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}

const SECRET = String.raw`[\w.~+/=-]{12,}`;
const TOKEN = new RegExp(String.raw`\b(?:${ACCOUNT_SERVER.secretPrefixes.join('|')})${SECRET}`, 'g');
const BEARER = new RegExp(String.raw`\bbearer\s+${SECRET}`, 'gi');

/** A recovery key or code, however its groups were typed, and one whose beginning was left out. */
const RECOVERY_KEY = /QVN(?:[^\p{L}\p{N}]{0,3}[A-Z0-9]{4}){4,}(?:[^\p{L}\p{N}]{0,3}[A-Z0-9]{1,3}\b)?/giu;
const BARE_KEY = /(?<![\w-])(?:[A-HJ-NP-Z2-9]{4}-){3,}[A-HJ-NP-Z2-9]{2,4}(?![\w-])/gi;

/** The secret of an invitation: 32 bytes, in its link or alone. */
const INVITATION = /(?<![\w-])(?:k%3D)?[\w-]{43}(?![\w-])/gi;

const MASK = '[محجوب]';

/**
 * Masks pasted tokens, and what opens the owner's backups or his company's key: a request is read by people, and
 * lies on the server that keeps those backups.
 */
export function redact(text: string): string {
  const masked = text.replace(TOKEN, MASK).replace(BEARER, `Bearer ${MASK}`);
  return [RECOVERY_KEY, BARE_KEY, INVITATION].reduce((left, secret) => left.replace(secret, MASK), masked);
}
