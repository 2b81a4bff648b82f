import { type Fields, isFields } from '../../shared/records';
import { asText } from '../../shared/text';
import { trimmed } from '../../tax-engine/reading';
import type { ExporterDocument } from './exporter-document';

/** The tax portal's type for a kind of the books; any other kind is an invoice, "i". */
export const TYPE_OF_KIND: Readonly<Record<string, string>> = { credit: 'c', debit: 'd' };

/** The first value with a text, as it stands; nothing when none has one. */
export function firstText(...values: unknown[]): string {
  return values.map(asText).find((text) => text !== '') ?? '';
}

/** A code in capitals, such as a type of tax. */
export function codeOf(value: unknown): string {
  return trimmed(value).toUpperCase();
}

/** The type of a tax or a line; what names none is value-added tax. */
export function taxTypeOf(value: unknown): string {
  return codeOf(value) || 'T1';
}

/** The portal's full document that a document carries, if any. */
export function parseRawDocumentBody({ document }: ExporterDocument): Fields | null {
  if (isFields(document)) return document;
  if (typeof document !== 'string' || !document.trim().startsWith('{')) return null;
  try {
    const body: unknown = JSON.parse(document);
    return isFields(body) ? body : null;
  } catch {
    return null;
  }
}
