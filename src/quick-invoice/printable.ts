import { isTaxUntold } from '../archive/document-gaps';
import { LOCAL_ADDRESS, lineOfAddress } from '../documents/buyer';
import { isWithholding, kindOfTax, sumsOfTaxes } from '../documents/line-taxes';
import { NOTE_NAMES } from '../documents/note';
import type { TaxDocument } from '../documents/tax-document';
import { wholeLinesOf } from '../exports/document/from-ledger';
import { currencyOf } from '../queue/amounts';
import type { QueueItem } from '../queue/records';
import { fieldsOf, numberOf, textOf } from '../shared/records';
import type { LedgerDocument } from '../tax-engine/ledger-document';
import { otherCharges } from '../tax-engine/other-charges';
import { CONSUMER } from './quick-form';
import type { Seller } from './seller';
import { isVoid } from './template';

/** What its customer reads of one that he owes nothing for. */
export const VOID = 'مرفوضة أو ملغاة';

/** An invoice as the owner hands it to his customer. */
export interface PrintableInvoice {
  /** What kind of document it is, as its title says. */
  title: string;
  invNo: string;
  date: string;
  /** The tax authority's id of the document; empty while it has none. */
  uuid: string;
  /** The authority refused the document, or it was cancelled. */
  isVoid: boolean;
  sellerName: string;
  sellerRin: string;
  buyerName: string;
  buyerRin: string;
  buyerAddr: string;
  /** What nobody told of the customer, or of the tax in the total, is left out, not made up. */
  knowsBuyer: boolean;
  knowsTax: boolean;
  currency: string;
  net: number;
  vat: number;
  tableTax: number;
  /** Fees, less discounts after tax: what else stands between the other figures and the total. */
  other: number;
  wht: number;
  total: number;
  lines: readonly PrintableLine[];
}

interface PrintableLine {
  desc: string;
  code: string;
  /** Null where nobody kept it. */
  qty: number | null;
  net: number;
  vat: number;
  total: number;
}

const UNKNOWN_SELLER = 'المُصدِر';

/** By the authority's letter of a document's type, and by its kind in the books. */
const TITLES: Record<string, string> = {
  ...NOTE_NAMES,
  receipt: 'إيصال إلكتروني',
  credit: 'إشعار دائن',
  debit: 'إشعار مدين',
};

function titleOf(kind: unknown): string {
  const name = textOf(kind).toLowerCase();
  return Object.hasOwn(TITLES, name) ? TITLES[name]! : 'فاتورة ضريبية';
}

/** `own` is the owner's company where the document does not name it. */
export function normalizePrintableDoc(
  record: unknown,
  own: Seller = { name: '', rin: '' },
): PrintableInvoice {
  const { document, internal_id } = fieldsOf(record);
  return document || internal_id
    ? ofQueueItem(record as QueueItem, own)
    : ofLedger(fieldsOf(record) as unknown as Partial<LedgerDocument>, own);
}

function ofQueueItem(item: QueueItem, own: Seller): PrintableInvoice {
  const document: Partial<TaxDocument> = item.document ?? {};
  const { issuer, receiver, invoiceLines = [], taxTotals } = document;
  const { vat, schedule, withheld } = sumsOfTaxes(taxTotals);
  return withRest(
    {
      title: titleOf(item.doc_kind === 'receipt' ? 'receipt' : document.documentType),
      invNo: item.internal_id || document.internalID || '—',
      date: day(item.issued_at || document.dateTimeIssued),
      uuid: item.eta_uuid || item.uuid || '',
      isVoid: isVoid(item.status, item.eta_status),
      sellerName: issuer?.name || own.name || UNKNOWN_SELLER,
      sellerRin: issuer?.id || own.rin,
      buyerName: receiver?.name || item.buyer_name || CONSUMER,
      buyerRin: receiver?.id || '',
      buyerAddr: lineOfAddress(receiver?.address) || LOCAL_ADDRESS,
      knowsBuyer: Boolean(document.receiver),
      knowsTax: Boolean(item.document || item.detail),
      currency: currencyOf(item),
      net: amount(document.netAmount) || amount(item.detail?.net) || amount(item.total),
      vat: taxTotals ? vat : amount(item.detail?.vat),
      tableTax: schedule,
      wht: withheld,
      total: amount(document.totalAmount) || amount(item.total),
      lines: invoiceLines.map((line) => ({
        desc: line.description || 'بند',
        code: line.itemCode || '',
        qty: amount(line.quantity) || 1,
        net: amount(line.netTotal),
        vat: sumsOfTaxes(line.taxableItems).vat,
        total: amount(line.total),
      })),
    },
    Boolean(item.document),
  );
}

function ofLedger(doc: Partial<LedgerDocument>, own: Seller): PrintableInvoice {
  const party = { name: doc.counterpartyName || CONSUMER, rin: doc.counterpartyRin || '' };
  const company = { name: own.name || 'شركتك', rin: own.rin };
  const isPurchase = doc.direction === 'purchase';
  const [seller, buyer] = isPurchase ? [party, company] : [company, party];
  return withRest(
    {
      title: titleOf(doc.kind),
      invNo: doc.internalId || '—',
      date: day(doc.dateIssued),
      uuid: doc.isManual ? '' : doc.uuid || '',
      isVoid: isVoid(doc.status),
      sellerName: seller.name,
      sellerRin: seller.rin,
      buyerName: buyer.name,
      buyerRin: buyer.rin,
      buyerAddr: doc.receiverAddr || LOCAL_ADDRESS,
      knowsBuyer: true,
      knowsTax: !doc.needsHydrate && !isTaxUntold(doc),
      currency: 'EGP',
      net: amount(doc.netAmount),
      vat: amount(doc.vatAmount),
      tableTax: amount(doc.scheduleTax),
      wht: amount(doc.whtAmount),
      total: amount(doc.totalAmount),
      lines: wholeLinesOf(doc as LedgerDocument)
        .filter((line) => !isWithholding(line))
        .map(({ desc, code = '', qty, net, taxType, tax, total }) => ({
          desc: desc || 'بند',
          code,
          qty: numberOf(qty),
          net: amount(net),
          vat: kindOfTax(taxType) === 'vat' ? amount(tax) : 0,
          total: numberOf(total) ?? amount(net) + amount(tax),
        })),
    },
    !doc.needsHydrate,
  );
}

/** Only of a whole document it is known that its figures add up to the total. */
function withRest(invoice: Omit<PrintableInvoice, 'other'>, isWhole: boolean): PrintableInvoice {
  const { net, vat, tableTax, wht, total } = invoice;
  const figures = {
    netAmount: net,
    vatAmount: vat,
    scheduleTax: tableTax,
    whtAmount: wht,
    totalAmount: total,
  };
  return { ...invoice, other: isWhole ? otherCharges(figures) : 0 };
}

function amount(value: unknown): number {
  return numberOf(value) ?? 0;
}

function day(time: unknown): string {
  return (textOf(time) || new Date().toISOString()).slice(0, 10);
}
