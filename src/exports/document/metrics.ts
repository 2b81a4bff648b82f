import { fieldsOf, listOf } from '../../shared/records';
import { numeric } from '../../tax-engine/cents';
import { compareText } from '../../tax-engine/reading';
import type { ExporterDocument } from './exporter-document';
import { extractDocLines } from './lines';
import { codeOf, parseRawDocumentBody, taxTypeOf } from './reading';

export interface DocMetrics {
  net: number;
  /** Value-added tax (T1). */
  vat: number;
  /** Income tax withheld by the buyer (T4). */
  t4: number;
  total: number;
  subTypes: string;
}

/** What a document comes to, by its own amounts where it has them, else by its lines. */
export function summarizeDocMetrics(doc: ExporterDocument): DocMetrics {
  const body = fieldsOf(parseRawDocumentBody(doc));
  const lines = extractDocLines(doc);
  const totals = listOf(Array.isArray(body.taxTotals) ? body.taxTotals : doc.taxTotals).map(fieldsOf);
  const totalOf = (type: string) =>
    totals
      .filter((entry) => taxTypeOf(entry.taxType) === type)
      .reduce((sum, entry) => sum + numeric(entry.amount), 0);

  const net = given(doc.netAmount, body.netAmount) ?? lines.reduce((sum, line) => sum + Number(line.net), 0);
  let vat = totals.length > 0 ? totalOf('T1') : (given(doc.taxAmount) ?? 0);
  let t4 = totalOf('T4');
  const subTypes = new Set<string>();
  for (const line of lines) {
    if (codeOf(line.subType)) subTypes.add(codeOf(line.subType));
    if (totals.length > 0) continue;
    const tax = given(line.tax) ?? numeric((Number(line.net) * Number(line.rate)) / 100);
    const type = taxTypeOf(line.taxType);
    if (type === 'T1' && doc.taxAmount === undefined) vat += tax;
    if (type === 'T4') t4 += tax;
  }
  const total = given(doc.total, body.totalAmount) ?? net + vat - t4;
  return {
    net: toCents(net),
    vat: toCents(vat),
    t4: toCents(t4),
    total: toCents(total),
    subTypes: [...subTypes].sort(compareText).join(', '),
  };
}

/** The first value that is there and reads as a number. */
function given(...values: unknown[]): number | undefined {
  return values
    .filter((value) => value !== undefined)
    .map(Number)
    .find(Number.isFinite);
}

/** Whole piastres. Unlike `r2` it lets a sum that a line without a number spoilt stay visible as such. */
function toCents(amount: number): number {
  return Math.round(amount * 100) / 100 + 0;
}
