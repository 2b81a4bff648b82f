import { type Fields, isFields } from '../../shared/records';
import { parseNum } from './lookup';

/** The full document that an answer carries: as a record, as JSON, as JSON within JSON, or as XML. */
export function embeddedDocument(candidate: unknown): Fields | null {
  if (isFields(candidate)) return candidate;
  if (typeof candidate !== 'string') return null;
  let text = withoutMark(candidate);
  if (/^[{"]/.test(text)) {
    const parsed = parsedJson(text);
    if (isFields(parsed)) return parsed;
    if (typeof parsed === 'string') {
      const inner = withoutMark(parsed);
      const again = inner.startsWith('{') ? parsedJson(inner) : null;
      if (isFields(again)) return again;
      text = inner;
    }
  }
  return /<|&lt;/.test(text) ? fromXml(text) : null;
}

const withoutMark = (text: string) => text.replace(/^\uFEFF/, '').trim();

function parsedJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

const ENTITIES: Record<string, string> = { lt: '<', gt: '>', amp: '&', quot: '"' };

const unescaped = (text: string) => text.replace(/&(lt|gt|amp|quot);/g, (_, name) => ENTITIES[name]!);

/** Text in which marks mean nothing, and comments, in a form without any. */
const withoutLiterals = (xml: string) =>
  xml.replace(/<!--[\s\S]*?(?:-->|$)|<!\[CDATA\[([\s\S]*?)(?:\]\]>|$)/g, (_, literal = '') =>
    literal.replaceAll('&', '&amp;').replaceAll('<', '&lt;'),
  );

/**
 * The amounts and taxes of an XML document; the worker has no parser for it, and no more is needed. An answer
 * may carry the whole document escaped. In any other the escaped marks are a trader's own text, such as an
 * item's description, and must not pass for amounts.
 */
function fromXml(source: string): Fields {
  const plain = withoutLiterals(source);
  const xml = elements(plain, 'totalAmount').length ? plain : withoutLiterals(unescaped(source));
  const text = (...names: string[]) =>
    names.map((name) => unescaped(elements(xml, name)[0] ?? '').trim()).find(Boolean);
  const taxTotals = elements(xml, 'taxTotal').flatMap((total) => {
    const taxType = elements(total, 'taxType')[0];
    const amount = elements(total, 'amount')[0];
    return taxType === undefined || amount === undefined
      ? []
      : [{ taxType: taxType.trim(), amount: parseNum(amount) || 0 }];
  });
  return {
    documentType: text('documentType'),
    internalID: text('internalID', 'internalId'),
    dateTimeIssued: text('dateTimeIssued'),
    totalSalesAmount: parseNum(text('totalSalesAmount')),
    totalDiscountAmount: parseNum(text('totalDiscountAmount')),
    netAmount: parseNum(text('netAmount')),
    totalAmount: parseNum(text('totalAmount')),
    taxTotals,
  };
}

/** The contents of all elements of a name, whatever their namespace prefix. */
function elements(xml: string, name: string): string[] {
  const open = `<(?:\\w+:)?${name}(?:\\s[^<>]*)?>`;
  // Ends where the next one begins: unfinished elements must not each be searched to the end of the text.
  const content = `(?:(?!${open})[\\s\\S])*?`;
  const element = new RegExp(`${open}(${content})</(?:\\w+:)?${name}\\s*>`, 'gi');
  return Array.from(xml.matchAll(element), ([, content]) => content!);
}
