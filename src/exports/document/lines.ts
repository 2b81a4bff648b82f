/*
 * Turns a document's lines into one flat shape, whether they come from the books or the portal,
 * and picks the document's analysis sheet from its type and those lines.
 */
import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { numeric } from '../../tax-engine/cents';
import type { ExporterDocument } from './exporter-document';
import { codeOf, parseRawDocumentBody, taxTypeOf } from './reading';

/** The document's lines as the books keep them; a line of the portal is given once for each of its taxes. */
export function extractDocLines(doc: ExporterDocument): readonly Fields[] {
  const lines = listOf(doc.lines);
  // Lines of the books are returned as they stand, so readers must still normalise their codes and
  // numbers.
  if (lines.length > 0) return lines.map(fieldsOf);
  const written = parseRawDocumentBody(doc)?.invoiceLines;
  // An array in the full body wins even when it is empty; `invoiceLines` on the document itself is
  // used only without one.
  return listOf(Array.isArray(written) ? written : doc.invoiceLines).flatMap((entry) => {
    const line = fieldsOf(entry);
    const taxes = listOf(line.taxableItems);
    // The empty record keeps a line without taxes: it becomes one T1 row at rate 0.
    return (taxes.length > 0 ? taxes : [{}]).map(fieldsOf).map((tax) => ({
      desc: asText(line.description),
      sales: numeric(line.salesTotal),
      disc: numeric(line.itemsDiscount),
      net: numeric(line.netTotal),
      total: numeric(line.total),
      taxType: taxTypeOf(tax.taxType),
      subType: codeOf(tax.subType),
      rate: numeric(tax.rate),
      tax: numeric(tax.amount),
    }));
  });
}

export type AnalysisSheet = 'credit' | 't4' | 'exports' | 'mixed' | 't1';

/** The one sheet of the analysis workbook that a document stands on. */
export function sheetOf(doc: ExporterDocument): AnalysisSheet {
  // An export credit note, "EC", does not match and is sorted by its lines.
  if ((codeOf(doc.typeName) || codeOf(doc.documentType)) === 'C') return 'credit';
  const lines = extractDocLines(doc);
  if (lines.some((line) => taxTypeOf(line.taxType) === 'T4')) return 't4';
  if (lines.some((line) => codeOf(line.subType) === 'V001')) return 'exports';
  const rates = lines.filter((line) => taxTypeOf(line.taxType) === 'T1').map((line) => numeric(line.rate));
  // Rates 14 and 0 make a document mixed; 14 and 5 do not. A T1 line without a rate counts as 0.
  return rates.includes(0) && rates.some((rate) => rate > 0) ? 'mixed' : 't1';
}
