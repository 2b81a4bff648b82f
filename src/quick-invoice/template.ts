import { countryAbroad, LOCAL_ADDRESS, lineOfAddress } from '../documents/buyer';
import { isTableTax, isWithholding } from '../documents/line-taxes';
import type { DocumentLine } from '../documents/tax-document';
import { currencyOf } from '../queue/amounts';
import type { QueueItem } from '../queue/records';
import type { LedgerDocument, LedgerLine } from '../tax-engine/ledger-document';

/** An invoice that a new one is copied from; a document of the books is one as it stands. */
export interface ComposerTemplate extends Partial<Omit<LedgerDocument, 'lines'>> {
  lines?: readonly TemplateLine[];
  /** Of a buyer abroad, where it is known. */
  receiverCountry?: string;
}

export interface TemplateLine extends Partial<LedgerLine> {
  /** In pounds; the lines of the books have none. */
  unitPrice?: number;
  /** Percent of table tax beside the line's other tax. */
  tableRate?: number;
}

/** An invoice of the account server's queue has no document: only its buyer can be copied. */
export function templateOf(item: QueueItem): ComposerTemplate {
  const { document } = item;
  const { type, id = '', name, address } = document?.receiver ?? {};
  const lines = document?.invoiceLines ?? [];
  const withheld = lines[0]?.taxableItems?.find(isWithholding);
  return {
    id: item.id,
    internalId: item.internal_id ?? '',
    uuid: item.eta_uuid || item.uuid || '',
    dateIssued: item.issued_at || document?.dateTimeIssued || '',
    direction: 'sale',
    kind: kindOf(item),
    currency: item.currency || 'EGP',
    counterpartyName: name || item.buyer_name || '',
    counterpartyRin: type === 'B' ? id : '',
    counterpartyNationalId: type === 'B' ? '' : id,
    isExport: type === 'F',
    receiverCountry: countryAbroad(document?.receiver),
    receiverAddr: lineOfAddress(address) || LOCAL_ADDRESS,
    // What nobody converted is no amount to copy.
    totalAmount: currencyOf(item) === 'EGP' ? item.total || document?.totalAmount || 0 : 0,
    vatAmount: item.detail?.vat ?? 0,
    whtRate: withheld?.rate ?? 0,
    whtAmount: withheld?.amount ?? 0,
    lines: lines.map(lineOf),
  };
}

function kindOf({ doc_kind, document }: QueueItem) {
  if (doc_kind === 'receipt') return 'receipt';
  return document?.documentType?.endsWith('c') ? 'credit' : 'invoice';
}

function lineOf(line: Partial<DocumentLine>): TemplateLine {
  const taxes = line.taxableItems?.filter((item) => !isWithholding(item)) ?? [];
  const [tax, ...others] = taxes.toSorted((a, b) => Number(isTableTax(a)) - Number(isTableTax(b)));
  return {
    desc: line.description || 'مبيعات',
    code: line.itemCode ?? '',
    unit: line.unitType || 'EA',
    qty: line.quantity || 1,
    unitPrice: line.unitValue?.amountEGP ?? 0,
    disc: line.discount?.amount ?? 0,
    taxType: tax?.taxType,
    subType: tax?.subType,
    rate: tax?.rate ?? 0,
    tableRate: others.find(isTableTax)?.rate,
  };
}

/** The tax authority refused the document, or it was cancelled: it stands for no sale. */
export function isVoid(...statuses: (string | undefined)[]): boolean {
  return /cancel|reject|denied|invalid/i.test(statuses.join(' '));
}
