import { fieldsOf, listOf } from '../../shared/records';
import { storedZip } from '../../shared/zip';
import type { ExporterDocument } from '../document/exporter-document';
import { isValidDocumentStatus } from '../document/status';
import { buildSinglePdfBytes, numberOf } from './pdf-page';

/** An archive with one PDF for each document that counts: its own, or a summary. */
export function buildPdfZip(docs: readonly ExporterDocument[]): Uint8Array<ArrayBuffer> {
  const taken = new Set<string>();
  const files = listOf(docs).flatMap((entry, position) => {
    const doc: ExporterDocument = fieldsOf(entry);
    if (!isValidDocumentStatus(doc)) return [];
    const data = ownPdf(doc.pdfBytes) ?? buildSinglePdfBytes(doc, position);
    return [{ name: fileName(numberOf(doc, position), taken), data }];
  });
  const nothing = { internalId: 'empty', status: 'Empty' };
  return storedZip(files.length ? files : [{ name: 'empty.pdf', data: buildSinglePdfBytes(nothing, 0) }]);
}

function ownPdf(given: unknown): Uint8Array | null {
  const isBytes = given instanceof ArrayBuffer || given instanceof Uint8Array || Array.isArray(given);
  const bytes = isBytes ? new Uint8Array(given) : null;
  return bytes?.length ? bytes : null;
}

/** A name that every system takes, and that no other file has where capitals don't tell files apart. */
function fileName(number: string, taken: Set<string>): string {
  const base =
    number
      // biome-ignore lint/suspicious/noControlCharactersInRegex: numbers copied from elsewhere contain them
      .replace(/[\u0000-\u001F\u007F]/g, '')
      .replace(/[\\/:*?"<>|]+/g, '_')
      .trim() || 'doc';
  let name = `${base}.pdf`;
  for (let copy = 1; taken.has(name.toLowerCase()); copy++) name = `${base}_${copy}.pdf`;
  taken.add(name.toLowerCase());
  return name;
}
