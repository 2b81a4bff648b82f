/*
 * Parses a list of documents for one company and gives them back sorted into lists, with draft
 * rows and totals. Each document is read first, then the valid ones are picked, and all other
 * lists, rows and sums come from that choice. The sums are worked out per side by totalsOf, which
 * is where the sign of credit notes is applied.
 */
import { fieldsOf, listOf } from '../../shared/records';
import { r2 } from '../../tax-engine/cents';
import type { ExporterDocument } from '../document/exporter-document';
import { buildModel10SapRows, type Model10DraftRow } from './draft-rows';
import { isVatLine, type Model10Invoice, parseOneInvoiceForModel10 } from './invoice';
import { normalizeTaxId } from './parties';

/**
 * Net and VAT are after credit notes, so they fall below zero when the credits outweigh the
 * invoices. The credit figures themselves are not negated.
 */
export interface Model10Totals {
  salesNet: number;
  salesVat: number;
  salesExportsNet: number;
  salesExemptNet: number;
  salesCreditNet: number;
  salesCreditVat: number;
  purchasesNet: number;
  purchasesDeductibleVat: number;
  purchasesExemptNet: number;
  purchasesCreditNet: number;
  purchasesCreditVat: number;
  t4WithholdingTotal: number;
  /**
   * Both counts are of the documents given, whether or not cancelled ones were included.
   */
  validCount: number;
  cancelledCount: number;
}

/** The documents of a period for the VAT return (Form 10), with its draft's rows. */
export interface Model10Parse {
  ownRin: string;
  /**
   * The base of the lists below. These overlap: a credit note can also stand under exports, mixed
   * and t4Docs.
   */
  items: Model10Invoice[];
  sales: Model10Invoice[];
  purchases: Model10Invoice[];
  salesRows: Model10DraftRow[];
  purchaseRows: Model10DraftRow[];
  creditNotes: Model10Invoice[];
  debitNotes: Model10Invoice[];
  exports: Model10Invoice[];
  mixed: Model10Invoice[];
  t4Docs: Model10Invoice[];
  /** Documents that don't count, whether they were taken or not. */
  cancelled: Model10Invoice[];
  totals: Model10Totals;
}

/**
 * With includeCancelled, invalid documents also enter the rows and the sums, not just items; they
 * are still listed under cancelled.
 */
export function parseInvoicesForModel10(
  docs: readonly ExporterDocument[],
  ownRin: unknown,
  { includeCancelled = false }: { includeCancelled?: boolean } = {},
): Model10Parse {
  // Must be normalized before parsing, since the ids in the documents are normalized and then
  // compared with it as it stands.
  const ownId = normalizeTaxId(ownRin);
  const all = listOf(docs).map((doc) => parseOneInvoiceForModel10(fieldsOf(doc), ownId));
  const cancelled = all.filter(({ isValid }) => !isValid);
  const items = includeCancelled ? all : all.filter(({ isValid }) => isValid);
  const sales = items.filter(({ direction }) => direction === 'sales');
  const purchases = items.filter(({ direction }) => direction === 'purchases');
  // The export sum stays 0 for purchases, so only the one for sales is passed on.
  const [sold, bought] = [totalsOf(sales), totalsOf(purchases)];
  return {
    ownRin: ownId,
    items,
    sales,
    purchases,
    salesRows: sales.flatMap(buildModel10SapRows),
    purchaseRows: purchases.flatMap(buildModel10SapRows),
    creditNotes: items.filter(({ isCreditNote }) => isCreditNote),
    debitNotes: items.filter(({ isDebitNote }) => isDebitNote),
    exports: items.filter(({ isExport }) => isExport),
    mixed: items.filter(({ isMixed }) => isMixed),
    t4Docs: items.filter(({ t4Amount }) => t4Amount > 0),
    cancelled,
    totals: {
      salesNet: sold.net,
      salesVat: sold.vat,
      salesExportsNet: sold.exportsNet,
      salesExemptNet: sold.exemptNet,
      salesCreditNet: sold.creditNet,
      salesCreditVat: sold.creditVat,
      purchasesNet: bought.net,
      purchasesDeductibleVat: bought.vat,
      purchasesExemptNet: bought.exemptNet,
      purchasesCreditNet: bought.creditNet,
      purchasesCreditVat: bought.creditVat,
      t4WithholdingTotal: r2(sold.withheld + bought.withheld),
      validCount: all.length - cancelled.length,
      cancelledCount: cancelled.length,
    },
  };
}

/** Credit notes are subtracted, and shown apart with their own positive amounts. */
function totalsOf(invoices: readonly Model10Invoice[]) {
  const sums = { net: 0, vat: 0, withheld: 0, creditNet: 0, creditVat: 0, exportsNet: 0, exemptNet: 0 };
  for (const invoice of invoices) {
    const { direction, isCreditNote, isExport, netAmount, taxAmount, t4Amount } = invoice;
    const sign = isCreditNote ? -1 : 1;
    sums.net += sign * netAmount;
    sums.vat += sign * taxAmount;
    sums.withheld += sign * t4Amount;
    // A credit note lowers net and VAT above, but leaves exportsNet and exemptNet untouched.
    if (isCreditNote) {
      sums.creditNet += netAmount;
      sums.creditVat += taxAmount;
    } else if (direction === 'sales' && isExport) sums.exportsNet += netAmount;
    else sums.exemptNet += exemptNetOf(invoice);
  }
  // Rounded once at the end, so that the small errors of adding fractions, as in 0.1 + 0.2, don't
  // show.
  for (const name of Object.keys(sums) as (keyof typeof sums)[]) sums[name] = r2(sums[name]);
  return sums;
}

/**
 * An exempt invoice counts with its whole net, a mixed one only with its lines at 0%. With 200 at
 * 14% and 99.99 at 0%, that is 99.99.
 */
function exemptNetOf({ exempt, isMixed, netAmount, lines }: Model10Invoice): number {
  if (exempt) return netAmount;
  if (!isMixed) return 0;
  // Rounds the rate as the mixed flag does, so both agree on which lines are at zero.
  return lines
    .filter((line) => isVatLine(line) && Math.round(line.rate) === 0)
    .reduce((sum, line) => sum + line.net, 0);
}
