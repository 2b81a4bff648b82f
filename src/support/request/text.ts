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

/** Masks pasted tokens: a request is read by people. */
export function redact(text: string): string {
  return text.replace(TOKEN, '[محجوب]').replace(BEARER, 'Bearer [محجوب]');
}
