import type { DocumentHeader } from '../../documents/build-document';
import { documentFromSpec } from '../../documents/document-from-spec';
import type { LineSpec } from '../../documents/line';
import { lineSpecOf } from '../../documents/line-spec';
import type { TaxEntry } from '../../documents/line-taxes';
import type { Numeric } from '../../documents/money';
import type { ProblemCode } from '../../documents/problem-codes';
import type { Party } from '../../documents/tax-document';
import type { ItemMap } from '../../item-codes/item-map';
import { codedLine, linesOf, withLines } from '../../item-codes/line-codes';
import { type Fields, fieldsOf, isFields, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { digitsOf, westernDigits } from '../../shared/typed-figure';
import { givenProblems } from './given-problems';
import { codeProblems, invoiceProblems } from './invoice-problems';

/**
 * Sources hand over what they know of an invoice: prices and rates, or lines with their amounts. The
 * portal takes only complete documents, so that is what the queue keeps.
 */

export interface Completed {
  document: Fields;
  problems: readonly ProblemCode[];
}

/** A document that is complete already only gets its item codes; its own figures have to add up. */
export function completeDocument(document: Fields, map: ItemMap): Completed {
  const lines = linesOf(document).map((line) => codedLine(withoutOwnCode(line), map));
  const coded = withLines(document, lines);
  const isPartial = Array.isArray(document.invoiceLines) && !Array.isArray(document.taxTotals);
  const isSpec = !Array.isArray(document.invoiceLines) && Array.isArray(document.lines);
  if (!isPartial && !isSpec) return { document: coded, problems: finishedProblems(coded) };
  try {
    const spec = {
      ...headerOf(document),
      lines: lines.map(isSpec ? sourceSpec : lineSpecOf),
      extraDiscount: extraDiscountOf(document),
    };
    const built = documentFromSpec(spec);
    const found = [...givenProblems(spec, document), ...invoiceProblems({ ...built })];
    return { document: { ...built }, problems: [...new Set(found)] };
  } catch {
    // A figure that cannot be read: the owner sees the invoice as it came, and it is never sent.
    return { document: coded, problems: ['INVOICE_UNREADABLE'] };
  }
}

function finishedProblems(document: Fields): ProblemCode[] {
  const lines = linesOf(document);
  if (lines.length === 0) return ['NO_LINES'];
  // A receipt has lines of another form.
  if (!Array.isArray(document.invoiceLines)) return codeProblems(lines);
  const spec = {
    ...headerOf(document),
    lines: lines.map(lineSpecOf),
    extraDiscount: extraDiscountOf(document),
  };
  return [...new Set([...givenProblems(spec, document), ...invoiceProblems(document)])];
}

/** Connectors give a line the owner's code where they know no other. */
function withoutOwnCode(line: Fields): Fields {
  return line.externalCode && line.itemCode === line.externalCode ? { ...line, itemCode: '' } : line;
}

function sourceSpec(line: Fields): LineSpec {
  const { externalCode, sku, mapped_code, item_code_pending, item_code_status, unclear_taxes, taxes } = line;
  const own = { externalCode, sku, mapped_code, item_code_pending, item_code_status, unclear_taxes };
  return {
    ...(line as LineSpec),
    extra: {
      ...fieldsOf(line.extra),
      ...Object.fromEntries(Object.entries(own).filter(([, value]) => value !== undefined)),
    },
    taxes: listOf(taxes).map((tax) => fieldsOf(tax) as TaxEntry),
  };
}

const BUILT = [
  'issuer',
  'receiver',
  'documentType',
  'documentTypeVersion',
  'dateTimeIssued',
  'taxpayerActivityCode',
  'internalId',
  'internalID',
  'references',
  'invoiceLines',
  'lines',
  'taxTotals',
  'extraDiscount',
  'headerExtra',
];

export function headerOf(document: Fields): DocumentHeader {
  const more = Object.entries(document).filter(([name]) => !BUILT.includes(name) && !/Amount$/.test(name));
  return {
    issuer: document.issuer as Party | undefined,
    receiver: isFields(document.receiver) ? withPlainId(document.receiver) : undefined,
    documentType: asText(document.documentType).toLowerCase() || 'i',
    dateTimeIssued: isoTime(document.dateTimeIssued),
    taxpayerActivityCode: asText(document.taxpayerActivityCode),
    internalId: asText(document.internalId) || asText(document.internalID),
    references: listOf(document.references).map(asText),
    headerExtra: { ...Object.fromEntries(more), ...fieldsOf(document.headerExtra) },
  };
}

/** A tax or national number is digits alone, whatever was written or copied along with them. */
function withPlainId(receiver: Fields): Party {
  const typed = westernDigits(asText(receiver.id)).trim();
  const digits = digitsOf(typed);
  // With letters it is a passport, save for a business, which has none.
  const mayBeNumber = receiver.type === 'B' || (receiver.type !== 'F' && !/\p{L}/u.test(typed));
  const isNumber = mayBeNumber && [9, 14].includes(digits.length);
  return { ...(receiver as unknown as Party), id: isNumber ? digits : typed };
}

export function extraDiscountOf({ extraDiscount, extraDiscountAmount }: Fields): Numeric {
  return (extraDiscount ?? extraDiscountAmount) as Numeric;
}

/** UTC in whole seconds. A time that names no zone is UTC; one that cannot be read is none. */
export function isoTime(value: unknown): string | undefined {
  const text = asText(value).trim().replace(' ', 'T');
  if (!/^\d{4}-\d\d-\d\d(?:T|$)/.test(text)) return undefined;
  const zoned = /^[\d-]+T.*(?:Z|[+-]\d\d:?\d\d)$/i.test(text)
    ? text
    : `${text}${text.includes('T') ? '' : 'T00:00:00'}Z`;
  const time = Date.parse(zoned);
  return Number.isNaN(time) ? undefined : `${new Date(time).toISOString().slice(0, 19)}Z`;
}
