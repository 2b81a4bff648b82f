import { isWithholding } from '../../documents/line-taxes';
import { r2 } from '../../tax-engine/cents';
import { taxedPart } from '../document/from-ledger';
import type { Model10Invoice } from './invoice';

type Carried = Omit<
  Model10Invoice,
  | 'status'
  | 'isValid'
  | 'isMixed'
  | 'exempt'
  | 'deductible'
  | 'allTaxTypes'
  | 't4Amount'
  | 'fees'
  | 'lines'
  | 'category'
  | keyof Figures
>;

interface Figures {
  totalSales: number;
  unitPrice: number;
  discount: number;
  netAmount: number;
  taxAmount: number;
  total: number;
  taxRate: 0 | 14;
}

interface Codes {
  StatTyp: number;
  CommTyp: number;
}

/**
 * One row of the VAT return, with the numbers that the core-taxation portal gives its choices. The type of document
 * is none of them: it also depends on what other documents tell of the buyer.
 */
export interface Model10DraftRow extends Carried, Figures, Codes {
  TaxType: 1;
  SchCommTyp: 0;
  /** A document with two rates fills two rows. */
  isMixedSplit: boolean;
  splitKind?: 'taxable14' | 'exempt0';
}

/** Only the part without VAT of a document may have left the country. */
type Split = Pick<Model10DraftRow, 'splitKind' | 'isExport'>;

interface Sums {
  sales: number;
  disc: number;
  net: number;
  tax: number;
}

export function buildModel10SapRows(invoice: Model10Invoice): Model10DraftRow[] {
  const isSale = invoice.direction === 'sales';
  const { isCreditNote, exempt } = invoice;
  const split = invoice.isMixed ? mixedRows(invoice) : [];
  if (split.length > 0) return split;

  if (invoice.isExport && !isCreditNote) {
    const codes = isSale ? EXPORTED_SALE : { StatTyp: 1, CommTyp: 7 };
    const total = r2(invoice.netAmount + invoice.taxAmount);
    return [rowOf(invoice, codes, { ...invoice, total, taxRate: 0 })];
  }
  const isExempt = exempt && !isCreditNote;
  const CommTyp = isExempt ? 7 : isSale ? 1 : 3;
  return [rowOf(invoice, { StatTyp: statementType(invoice), CommTyp }, invoice)];
}

const EXPORTED_SALE: Codes = { StatTyp: 4, CommTyp: 2 };

/** The part with VAT and the part without it; together they come to what the document does. */
function mixedRows(invoice: Model10Invoice): Model10DraftRow[] {
  const isSale = invoice.direction === 'sales';
  const lines = invoice.lines.filter((line) => !isWithholding(line));
  const taxable = sumLines(lines.filter((line) => Math.round(line.rate) > 0));
  const exempt = sumLines(lines.filter((line) => Math.round(line.rate) <= 0));
  const StatTyp = statementType(invoice);
  const rows: Model10DraftRow[] = [];
  const add = (part: Split, rowCodes: Codes, figures: Figures) => {
    if (figures.netAmount > 0 || figures.totalSales > 0) rows.push(rowOf(invoice, rowCodes, figures, part));
  };
  const addTo = (part: Sums, amount: number) => {
    part.net += amount;
    part.sales += amount;
  };
  // The lines' own amounts are without fees. The VAT tells how much of these it was taken of.
  const taxedFees = Math.min(
    Math.max(taxedPart(invoice.netAmount, invoice.taxAmount) - taxable.net, 0),
    invoice.fees,
  );
  addTo(taxable, taxedFees);
  addTo(exempt, invoice.fees - taxedFees);
  // Lines are rounded one by one, so their sums can miss the document's own amounts by a few piastres.
  const missing = r2(invoice.netAmount - taxable.net - exempt.net);
  if (Math.abs(missing) <= lines.length / 100) addTo(exempt.net > 0 ? exempt : taxable, missing);
  add(
    { splitKind: 'taxable14', isExport: false },
    { StatTyp, CommTyp: isSale ? 1 : 3 },
    { ...figuresOf({ ...taxable, tax: invoice.taxAmount }), taxRate: 14 },
  );
  const isExported = invoice.isExport && isSale && !invoice.isCreditNote && !invoice.isDebitNote;
  add(
    { splitKind: 'exempt0', isExport: invoice.isExport },
    isExported ? EXPORTED_SALE : { StatTyp, CommTyp: 7 },
    { ...figuresOf({ ...exempt, tax: 0 }), taxRate: 0 },
  );
  return rows;
}

/** Goods, or a settlement: a credit note stays one when its document is split. */
function statementType({ direction, isCreditNote }: Model10Invoice): number {
  if (isCreditNote) return 5;
  return direction === 'sales' ? 3 : 1;
}

function sumLines(lines: Model10Invoice['lines']): Sums {
  const sums = { sales: 0, disc: 0, net: 0, tax: 0 };
  for (const { sales, disc, net, tax } of lines) {
    sums.sales += sales > 0 ? sales : net + disc;
    sums.disc += disc;
    sums.net += net;
    sums.tax += tax;
  }
  return sums;
}

function figuresOf({ sales, disc, net, tax }: Sums): Omit<Figures, 'taxRate'> {
  return {
    totalSales: r2(sales),
    unitPrice: r2(sales),
    discount: r2(disc),
    netAmount: r2(net),
    taxAmount: r2(tax),
    total: r2(net + tax),
  };
}

/** Names each member: a copy of the invoice that leaves some out takes longer than all else here together. */
function rowOf(invoice: Model10Invoice, codes: Codes, figures: Figures, split?: Split): Model10DraftRow {
  return {
    uuid: invoice.uuid,
    invoiceNumber: invoice.invoiceNumber,
    rawInvoiceNumber: invoice.rawInvoiceNumber,
    direction: invoice.direction,
    documentType: invoice.documentType,
    docDate: invoice.docDate,
    dateIssued: invoice.dateIssued,
    dateTimeIssued: invoice.dateTimeIssued,
    issuerId: invoice.issuerId,
    issuerName: invoice.issuerName,
    issuerAddr: invoice.issuerAddr,
    receiverId: invoice.receiverId,
    receiverName: invoice.receiverName,
    receiverAddr: invoice.receiverAddr,
    receiverType: invoice.receiverType,
    supplierName: invoice.supplierName,
    supplierAddr: invoice.supplierAddr,
    taxId: invoice.taxId,
    customerName: invoice.customerName,
    customerAddr: invoice.customerAddr,
    missingAddress: invoice.missingAddress,
    isCreditNote: invoice.isCreditNote,
    isDebitNote: invoice.isDebitNote,
    isExport: invoice.isExport,
    taxSubTypes: invoice.taxSubTypes,
    TaxType: 1,
    SchCommTyp: 0,
    ...codes,
    totalSales: figures.totalSales,
    unitPrice: figures.unitPrice,
    discount: figures.discount,
    netAmount: figures.netAmount,
    taxAmount: figures.taxAmount,
    total: figures.total,
    taxRate: figures.taxRate,
    isMixedSplit: split !== undefined,
    ...split,
  };
}
