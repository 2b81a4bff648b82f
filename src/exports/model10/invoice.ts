/*
 * Turns one raw document into the flat record from which the rows and totals of the return are
 * built. The body is parsed once and handed to the readers of parties, taxes and amounts. Their
 * order matters: the amounts fall back on the tax lines, the flags need the type, the parties and
 * the rounded VAT, and the category needs the finished flags. Nothing is stored between calls, and
 * invalid documents are read like the others, so the caller has to sort them out by isValid.
 */
import { isWithholding } from '../../documents/line-taxes';
import { type Fields, fieldsOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { numeric, r2 } from '../../tax-engine/cents';
import { compareText, trimmed } from '../../tax-engine/reading';
import type { ExporterDocument } from '../document/exporter-document';
import { firstText, parseRawDocumentBody, TYPE_OF_KIND } from '../document/reading';
import { isValidDocumentStatus } from '../document/status';
import { numberOnReturn } from './invoice-number';
import { formatDateDdMmYyyy } from './issue-date';
import { type Parties, readParties } from './parties';
import { type DocumentTaxes, type Model10Line, readTaxes } from './taxes';

/** One document as the VAT return (Form 10) sees it. Amounts are pounds at whole piastres. */
export interface Model10Invoice extends Parties {
  uuid: string;
  status: string;
  isValid: boolean;
  /** The number as the return wants it, and as the document has it. */
  invoiceNumber: string;
  rawInvoiceNumber: string;
  documentType: string;
  /**
   * A credit note's amounts are not negated here; whoever adds them up has to subtract them.
   */
  isCreditNote: boolean;
  isDebitNote: boolean;
  isExport: boolean;
  /** Whether its lines bear different VAT rates. */
  isMixed: boolean;
  /**
   * No VAT and no export. An export without VAT is kept apart from the exempt ones.
   */
  exempt: boolean;
  deductible: boolean;
  taxSubTypes: string[];
  allTaxTypes: string[];
  /**
   * Only a sale can be marked. An explicit hasAddress decides, and the receiver's address is
   * looked at only when that is neither true nor false.
   */
  missingAddress: boolean;
  supplierName: string;
  supplierAddr: string;
  taxId: string;
  customerName: string;
  customerAddr: string;
  docDate: string;
  dateIssued: string;
  dateTimeIssued: string;
  unitPrice: number;
  totalSales: number;
  discount: number;
  netAmount: number;
  /** Those of the net that bear VAT themselves. */
  fees: number;
  taxAmount: number;
  t4Amount: number;
  total: number;
  /**
   * 0 means "not the standard rate", so a document taxed at 10% has 0 here too.
   */
  taxRate: 0 | 14;
  lines: Model10Line[];
  category: string;
}

/** Reads a document for the company with the given tax id, already normalized. */
export function parseOneInvoiceForModel10(doc: ExporterDocument, ownRin: string): Model10Invoice {
  const body = fieldsOf(parseRawDocumentBody(doc));
  const parties = readParties(doc, body, ownRin);
  const isSale = parties.direction === 'sales';
  const rawInvoiceNumber = firstText(doc.internalId, doc.rawInvoiceNumber, doc.invoiceNumber);
  const documentType = typeOf(doc, body);
  const taxes = readTaxes(doc, body);
  const amounts = readAmounts(doc, body, taxes);
  // Rounded before it is compared with zero, so a VAT of 0.004 counts as none in the flags below.
  const taxAmount = r2(taxes.vat);
  // Rates are compared as whole percents: 13.99 and 14 are one rate, while 14 and 0 make the
  // document mixed.
  const vatRates = taxes.lines.filter(isVatLine).map((line) => Math.round(line.rate));
  // Words are searched for anywhere in the type, but the short codes are compared whole, as a "c"
  // would also be found in "invoice".
  const named = (...names: string[]) => names.some((name) => documentType.includes(name));
  const flags = {
    isCreditNote: ['c', 'ec'].includes(documentType) || named('credit', 'دائن'),
    isDebitNote: ['d', 'ed'].includes(documentType) || named('debit', 'مدين'),
    isExport:
      ['ei', 'ec', 'ed'].includes(documentType) ||
      Boolean(doc.isExport) ||
      taxes.subTypes.has('V001') ||
      (parties.receiverType === 'F' && taxAmount === 0),
    isMixed: new Set(vatRates).size > 1,
  };
  const exempt = taxAmount === 0 && !flags.isExport;
  // A purchase line at 14% is enough, even where the VAT amount comes to zero.
  const deductible = !isSale && (taxAmount > 0 || vatRates.includes(14));
  const docDate = formatDateDdMmYyyy(firstText(doc.dateTimeIssued, doc.dateIssued));
  return {
    uuid: asText(doc.uuid),
    status: trimmed(firstText(doc.status, doc.documentStatusEN)) || 'Valid',
    isValid: isValidDocumentStatus(doc),
    ...parties,
    invoiceNumber: numberOnReturn(rawInvoiceNumber, !isSale),
    rawInvoiceNumber,
    documentType,
    ...flags,
    exempt,
    deductible,
    taxSubTypes: [...taxes.subTypes].sort(compareText),
    allTaxTypes: [...taxes.types].sort(compareText),
    missingAddress:
      isSale && (doc.hasAddress === false || (doc.hasAddress !== true && !parties.receiverAddr.trim())),
    supplierName: parties.issuerName || (isSale ? '' : asText(doc.partyName)),
    supplierAddr: parties.issuerAddr,
    taxId: parties.issuerId,
    customerName: (parties.receiverName || (isSale ? asText(doc.partyName) : '')).trim(),
    customerAddr: parties.receiverAddr,
    docDate,
    dateIssued: docDate,
    dateTimeIssued: asText(doc.dateTimeIssued),
    ...amounts,
    taxAmount,
    t4Amount: r2(taxes.withheld),
    taxRate: standardRate(amounts.netAmount, taxes.vat),
    lines: taxes.lines,
    category: categoryOf(isSale, { ...flags, exempt, deductible }),
  };
}

export function isVatLine(line: Model10Line): boolean {
  return line.taxType === 'T1';
}

/**
 * The body's own type goes before the header's. Lower case lets the codes be compared directly,
 * and a document that tells no type is taken as "i".
 */
function typeOf(doc: ExporterDocument, body: Fields): string {
  const type = firstText(body.documentType, doc.typeName, doc.documentType, TYPE_OF_KIND[asText(doc.kind)]);
  return type.trim().toLowerCase() || 'i';
}

/**
 * What the header leaves out follows from the lines, and then from the other amounts. Net and sales hold the fees that
 * bear VAT, as the return has it.
 */
function readAmounts(doc: ExporterDocument, body: Fields, { lines, vat, withheld, fees }: DocumentTaxes) {
  // Withholding lines are left out, or their net and sales would be added to those of the goods.
  const items = lines.filter((line) => !isWithholding(line));
  const sum = (figure: 'disc' | 'net' | 'sales') => items.reduce((total, line) => total + line[figure], 0);
  // A discount of 0 in the header stands, because ?? only passes over null and undefined. Sales,
  // net and total use || as well, so a 0 there is worked out anew.
  const discount = numeric(doc.totalDiscount ?? body.totalDiscountAmount ?? sum('disc'));
  let sales = numeric(doc.totalSales ?? body.totalSalesAmount) || sum('sales');
  const net = numeric(doc.netAmount ?? body.netAmount) || sum('net') || Math.max(sales - discount, 0);
  // Runs after the net is known: a net of 90 with a discount of 10 gives sales of 100.
  sales ||= net + discount;
  // For example, net 1000, VAT 140 and 10 withheld give 1130.
  const total = numeric(doc.total ?? doc.totalAmount ?? body.totalAmount) || net + fees + vat - withheld;
  // The fees join net and sales only here, since the total above has already added them once.
  return {
    unitPrice: r2(sales + fees),
    totalSales: r2(sales + fees),
    discount: r2(discount),
    netAmount: r2(net + fees),
    fees: r2(fees),
    total: r2(total),
  };
}

/** The standard rate, when the VAT comes close enough to it. */
function standardRate(net: number, vat: number): 0 | 14 {
  // A net of zero or less gives rate 0, which also avoids dividing by zero.
  const rate = net > 0 && vat > 0 ? (vat / net) * 100 : 0;
  // VAT of 135 on 1000 is 13.5% and passes as 14; 100 on 1000 is 10% and gives 0.
  return rate >= 13 && rate <= 15 ? 14 : 0;
}

type Flags = Pick<
  Model10Invoice,
  'isCreditNote' | 'isDebitNote' | 'isExport' | 'isMixed' | 'exempt' | 'deductible'
>;

/**
 * The first match wins, so a credit note for an export is "sales_credit", and an export of two
 * rates is "sales_export".
 */
function categoryOf(isSale: boolean, flags: Flags): string {
  const side = isSale ? 'sales' : 'purchase';
  if (flags.isCreditNote) return `${side}_credit`;
  if (flags.isDebitNote) return `${side}_debit`;
  if (isSale && flags.isExport) return 'sales_export';
  if (flags.isMixed) return `${side}_mixed`;
  if (isSale) return flags.exempt ? 'sales_exempt' : 'sales_t1';
  return flags.deductible ? 'purchase_deductible' : 'purchase_exempt';
}
