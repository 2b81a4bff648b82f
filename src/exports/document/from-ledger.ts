import { roundingOf } from '../../documents/total-problem';
import { asText } from '../../shared/text';
import { digitsOf } from '../../shared/typed-figure';
import { numeric, r2 } from '../../tax-engine/cents';
import { feesOf, vatBaseOf } from '../../tax-engine/document-amounts';
import { type LedgerDocument, type LedgerLine, MOST_ONCE_KEPT } from '../../tax-engine/ledger-document';
import type { ExporterDocument } from './exporter-document';
import { codeOf, TYPE_OF_KIND } from './reading';

const STANDARD_RATE = 14;

export interface LedgerCompany {
  ownRin: string;
  /** Addresses of counterparties that the owner typed, by the document's uuid, else its number. */
  addrOverrides?: Readonly<Record<string, unknown>>;
}

/** A document of the books for the exports, with the company on one side and its counterparty on the other. */
export function toExporterDoc(doc: LedgerDocument, company: LedgerCompany): ExporterDocument {
  const ownRin = digitsOf(company.ownRin);
  const isSale = doc.direction === 'sale';
  const typedAddr = asText(company.addrOverrides?.[doc.uuid || doc.internalId]);
  // A received e-receipt names its buyer as counterparty, which is the company; who sold is not known.
  const isOwnReceipt = !isSale && ownRin !== '' && doc.counterpartyRin === ownRin;
  const counterpartyRin = isOwnReceipt ? '' : doc.counterpartyRin;
  const partyId = isOwnReceipt ? '' : counterpartyRin || doc.counterpartyNationalId || '';
  const partyName = doc.counterpartyName || '';
  const receiverAddr = (isSale && typedAddr) || doc.receiverAddr || '';
  const issuerAddr = (!isSale && typedAddr) || doc.issuerAddr || '';
  return {
    ...doc,
    typeName: TYPE_OF_KIND[doc.kind] ?? 'i',
    status: doc.status === 'valid' ? 'Valid' : doc.status,
    direction: isSale ? 'Sent' : 'Received',
    _direction: isSale ? 'Sent' : 'Received',
    dateTimeIssued: doc.dateIssued || '',
    counterpartyRin,
    ...(isSale
      ? { issuerId: ownRin, issuerName: 'شركتي', receiverId: partyId, receiverName: partyName }
      : { issuerId: partyId, issuerName: partyName, receiverId: ownRin, receiverName: 'شركتي' }),
    issuerAddr,
    receiverAddr,
    receiverType: doc.receiverType || (isSale && digitsOf(counterpartyRin).length === 9 ? 'B' : 'P'),
    totalSales: doc.totalSales || doc.netAmount || 0,
    totalDiscount: doc.totalDiscount || 0,
    netAmount: doc.netAmount || 0,
    taxAmount: doc.vatAmount || 0,
    total: doc.totalAmount || 0,
    // Without these the taxes would be added up from the lines, which are rounded one by one.
    taxTotals: [
      { taxType: 'T1', amount: doc.vatAmount || 0 },
      { taxType: 'T4', amount: doc.whtAmount || 0 },
      ...Object.entries(feesOf(doc)).map(([taxType, amount]) => ({ taxType, amount })),
    ].filter(({ taxType, amount }) => taxType === 'T1' || amount > 0),
    lines: allLinesOf(doc),
  };
}

/** Also those of a long document that an older archive left out, as what they come to. */
export function wholeLinesOf(doc: LedgerDocument): LedgerLine[] {
  return doc.lines?.length ? [...doc.lines, ...linesBeyond(doc, doc.lines)] : [];
}

/** At least one, and what is withheld as one, too. */
export function allLinesOf(doc: LedgerDocument): LedgerLine[] {
  const whole = wholeLinesOf(doc);
  const lines = whole.length ? whole : withoutLines(doc);
  const isWithheld = lines.some(({ taxType }) => codeOf(taxType) === 'T4');
  return doc.whtAmount > 0 && !isWithheld ? [...lines, withheldLine(doc)] : lines;
}

function vatLine(desc: string, net: number, rate: number, tax: number): LedgerLine {
  return { desc, sales: net, disc: 0, net, total: r2(net + tax), taxType: 'T1', subType: '', rate, tax };
}

/** What a long document comes to beyond the lines that were kept; its VAT tells how much was taxed. */
function linesBeyond(doc: LedgerDocument, kept: readonly LedgerLine[]): LedgerLine[] {
  if (doc.source !== 'eta_portal' || kept.length !== MOST_ONCE_KEPT) return [];
  const rest = (total: number, figure: 'net' | 'tax') =>
    r2(kept.reduce((left, line) => left - numeric(line[figure]), numeric(total)));
  const [net, tax] = [rest(doc.netAmount, 'net'), rest(doc.vatAmount, 'tax')];
  // It had no more.
  if (net <= roundingOf(kept.length)) return [];
  const taxed = doc.isMixed ? taxedPart(net, tax) : net;
  return [
    vatLine('بنود أخرى', taxed, doc.isMixed ? STANDARD_RATE : kept[0]!.rate, tax),
    vatLine('بنود أخرى', r2(net - taxed), 0, 0),
  ].filter((line) => line.net > 0);
}

/** How much of a net bears VAT at its standard rate. */
export function taxedPart(net: number, vat: number): number {
  return Math.min(net, Math.max(r2((vat * 100) / STANDARD_RATE), 0));
}

/** The portal lists e-receipts without their lines, and most shops sell goods with and without VAT. */
function withoutLines(doc: LedgerDocument): LedgerLine[] {
  const [net, vat] = [numeric(doc.netAmount), numeric(doc.vatAmount)];
  const isWhole = vat === 0 || r2((net * STANDARD_RATE) / 100 - vat) <= 0.01;
  return doc.source !== 'eta_receipt' || isWhole ? [wholeDocument(doc)] : linesByVat(net, vat);
}

/** The VAT tells how much was taxed. */
export function linesByVat(net: number, vat: number): LedgerLine[] {
  const taxed = taxedPart(net, vat);
  return [
    vatLine('سلع خاضعة للضريبة', taxed, STANDARD_RATE, vat),
    vatLine('سلع معفاة', r2(net - taxed), 0, 0),
  ];
}

function wholeDocument(doc: LedgerDocument): LedgerLine {
  const [net, vat] = [numeric(doc.netAmount), numeric(doc.vatAmount)];
  const desc = doc.sapProductName || doc.counterpartyName || 'بند الفاتورة';
  return {
    ...vatLine(desc, net, net > 0 && vat > 0 ? Math.round((vat / vatBaseOf(doc)) * 100) : 0, vat),
    sales: numeric(doc.totalSales) || net,
    disc: numeric(doc.totalDiscount),
    total: numeric(doc.totalAmount),
    subType: doc.isExport ? 'V001' : vat > 0 ? 'V009' : '',
  };
}

function withheldLine(doc: LedgerDocument): LedgerLine {
  const net = numeric(doc.netAmount);
  return {
    desc: 'خصم تحت حساب الضريبة (T4)',
    sales: net,
    disc: 0,
    net,
    total: net,
    taxType: 'T4',
    subType: 'W002',
    rate: numeric(doc.whtRate) || 1,
    tax: numeric(doc.whtAmount),
  };
}
