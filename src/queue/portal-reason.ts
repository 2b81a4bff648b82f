import { type Fields, fieldsOf, isFields, listOf } from '../shared/records';
import { asText } from '../shared/text';
import type { QueueItem } from './records';
import { INVOICE_NUMBER_IN_USE } from './status';

/** One reason that the portal gave, in its own words. */
export interface PortalReason {
  text: string;
  /** The field of the edit dialog that it speaks of, where that is certain. */
  field: string;
}

/** How the run begins the text of an answer that it keeps whole. */
const ANSWER = /^PORTAL_(?:VALIDATION|REFUSED|REJECTED):\s*/;
/** The names under which the portal's answers hold text for people, and lists of further faults. */
const MESSAGES = ['message', 'error', 'errorMessage', 'description'];
const LISTS = ['details', 'errors', 'validationErrors', 'innerError', 'innerErrors', 'rejectedDocuments'];
const PATHS = ['propertyPath', 'target', 'propertyName'];

/** What a reason speaks of, by the portal's names of the document's fields; lines are numbered from 0. */
const FIELDS: readonly [names: RegExp, field: string][] = [
  [/\b(?:receiver|buyer)[^:]{0,200}\b(?:id|registration)/i, 'inv-edit-bid'],
  [/\b(?:receiver|buyer)[^:]{0,200}\bname/i, 'inv-edit-bname'],
  [/item ?code|item ?type|\b(?:EGS|GS1)\b/i, 'inv-edit-code'],
  [/quantity/i, 'inv-edit-quantity'],
  [/unit ?value|amount ?(?:EGP|sold)|unit ?price/i, 'inv-edit-price'],
  [/taxable ?items|tax ?(?:type|sub ?type|rate)/i, 'inv-edit-tax'],
];

/** Why the portal refused the invoice; empty when it was never refused, or the portal gave no reason. */
export function portalReasons(item: QueueItem): PortalReason[] {
  if (item.status !== 'invalid' && item.status !== 'failed') return [];
  const text = runText(item);
  const found = ANSWER.test(text) ? answerReasons(text.replace(ANSWER, '')) : stepReasons(item, text);
  const lines = item.document?.invoiceLines?.length ?? 0;
  const seen = new Set<string>();
  return found.flatMap(({ text: reason, path }) => {
    const shown = reason.trim();
    if (!shown || seen.has(shown)) return [];
    seen.add(shown);
    return { text: shown, field: fieldOf(path, lines) || fieldOf(`${path} ${shown}`, lines) };
  });
}

/** What the run wrote of a failed entry. The account server keeps it inside quote marks. */
export function runText({ error_text = '' }: Pick<QueueItem, 'error_text'>): string {
  return error_text.replace(/^[\s'"«“”‘’]+|(?<![\s'"»“”‘’])[\s'"»“”‘’]+$/g, '');
}

export const NUMBER_TAKEN = 'NUMBER_TAKEN';
/** The number follows under which the portal has the same sale. */
export const SENT_RENUMBERED = 'SENT_RENUMBERED: ';

/** To send it is to say that it is another sale: it goes only by itself, never with all that failed. */
export function mayBeSentAlready(item: QueueItem): boolean {
  return item.status === 'failed' && runText(item).startsWith(SENT_RENUMBERED);
}

type Numbered = Pick<QueueItem, 'status' | 'source' | 'problems' | 'error_text'>;

/** Such an invoice gets no other number where it came from: it was written here, or is a shop's order. */
const NUMBERED_FOR_GOOD: readonly (string | undefined)[] = ['manual', 'woo'];

/** Another document has its number, so that only a copy can be entered. */
export function needsNewNumber(item: Numbered): boolean {
  const { status, source, problems = [] } = item;
  const isHeld = status === 'queued_review' && problems.includes(INVOICE_NUMBER_IN_USE);
  const isRefused = status === 'failed' && runText(item).startsWith(NUMBER_TAKEN);
  return NUMBERED_FOR_GOOD.includes(source) && (isHeld || isRefused);
}

interface Found {
  text: string;
  /** Names the field more surely than the text as a whole. */
  path: string;
}

/** What the run wrote of a verdict: steps one after another, each with its name and its faults. */
function stepReasons({ status }: QueueItem, text: string): Found[] {
  // Otherwise the text is the run's own word of what stopped the entry.
  return status === 'invalid' ? text.split(' ; ').flatMap(stepFaults) : [];
}

/** "Code Validator: No such code | Not active"; "Invalid" stands where the portal gave no reason. */
function stepFaults(step: string): Found[] {
  const [, name = '', told = ''] = /^([^:|]*: )?(.*)$/s.exec(step) ?? [];
  if (told === 'Invalid') return [{ text: name.replace(/: $/, ''), path: '' }];
  return told.split(' | ').map((fault) => ({ text: name + fault, path: fault }));
}

function answerReasons(answer: string): Found[] {
  try {
    return messagesIn(JSON.parse(answer));
  } catch {
    // It was cut to fit: the messages that are still whole count.
    const whole = [...answer.matchAll(/"(?:message|error|errorMessage)":\s*("(?:[^"\\]|\\.)*")/g)];
    if (!whole.length) return /^[[{]/.test(answer) ? [] : [{ text: answer, path: '' }];
    return whole.map(([, quoted]) => ({ text: asText(JSON.parse(quoted!)), path: '' }));
  }
}

/** The innermost messages say what is wrong; the ones around them only that something is. */
function messagesIn(value: unknown): Found[] {
  if (typeof value === 'string') return [{ text: value, path: '' }];
  if (!isFields(value)) return listOf(value).flatMap(messagesIn);
  const inner = LISTS.flatMap((name) => listOf(value[name]).flatMap(messagesIn));
  const nested = MESSAGES.map((name) => value[name])
    .filter(isFields)
    .flatMap(messagesIn);
  if (inner.length || nested.length) return [...inner, ...nested];
  const text = textAt(value, MESSAGES);
  return text ? [{ text, path: textAt(value, PATHS) }] : [];
}

function textAt(fields: Fields, names: readonly string[]): string {
  const name = names.find((one) => typeof fieldsOf(fields)[one] === 'string' && fields[one]);
  return name ? asText(fields[name]) : '';
}

function fieldOf(reason: string, lines: number): string {
  const field = FIELDS.find(([names]) => names.test(reason))?.[1] ?? '';
  if (!field || field === 'inv-edit-bid' || field === 'inv-edit-bname') return field;
  const told = /invoiceLines?\W*(\d+)/i.exec(reason)?.[1];
  const line = told === undefined ? (lines === 1 ? 0 : -1) : Number(told);
  return line >= 0 && line < lines ? `${field}-${line}` : '';
}
