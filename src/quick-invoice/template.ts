import { countryAbroad, LOCAL_ADDRESS, lineOfAddress } from '../documents/buyer';
import { TAX_NAMES } from '../documents/codes/taxes';
import { isTableTax, isWithholding, kindOfTax, sumsOfTaxes } from '../documents/line-taxes';
import type { DocumentLine, TaxDocument } from '../documents/tax-document';
import { standOfTotal, totalIn } from '../documents/total-problem';
import { currencyOf } from '../queue/amounts';
import { namedSeller } from '../queue/item';
import { needsNewNumber } from '../queue/portal-reason';
import type { QueueItem } from '../queue/records';
import { fieldsOf, listOf } from '../shared/records';
import { asText } from '../shared/text';
import type { LedgerDocument, LedgerLine } from '../tax-engine/ledger-document';

export const LATE_DISCOUNT = 'خصم بعد الضريبة';

/** An invoice that a new one is copied from; a document of the books is one as it stands. */
export interface ComposerTemplate extends Partial<Omit<LedgerDocument, 'lines'>> {
  lines?: readonly TemplateLine[];
  /** Fees and discounts after tax by their names, where the invoice itself tells them. */
  charges?: readonly Charge[];
  /** Of a credit note: the portal's id of the one invoice that it gives back from. */
  reference?: string;
  /** The id of a queued invoice whose copy may take its place. */
  copyOf?: string;
  /** Empty where only the owner can tell whether the copy is for its sale. */
  sameSale?: string | undefined;
  /** The tax number that it names as its seller's. */
  seller?: string;
}

export interface Charge {
  name: string;
  amount: number;
}

export type TemplateLine = Partial<LedgerLine>;

/** An invoice of the account server's queue has no document: only its buyer and its figures can be copied. */
export function templateOf(item: QueueItem): ComposerTemplate {
  const { document } = item;
  const { type, id = '', name, address } = document?.receiver ?? {};
  const lines = document?.invoiceLines ?? [];
  return {
    id: item.id,
    internalId: item.internal_id ?? '',
    uuid: item.eta_uuid || item.uuid || '',
    dateIssued: item.issued_at || document?.dateTimeIssued || '',
    direction: 'sale',
    kind: kindOf(item),
    reference: referenceOf(item),
    seller: namedSeller(item),
    currency: item.currency || 'EGP',
    counterpartyName: name || item.buyer_name || '',
    counterpartyRin: type === 'B' ? id : '',
    counterpartyNationalId: type === 'B' ? '' : id,
    isExport: type === 'F',
    receiverCountry: countryAbroad(document?.receiver),
    receiverAddr: lineOfAddress(address) || LOCAL_ADDRESS,
    // What nobody converted is no amount to copy.
    ...(currencyOf(item) === 'EGP' && amountsOf(item)),
    whtRate: withheldRate(lines),
    lines: lines.map(lineOf),
  };
}

/**
 * Of a cancelled invoice what stands at its source in its place. That may come to less than its lines, such as after a
 * refund.
 */
export function templateToCopy(item: QueueItem): ComposerTemplate {
  const { document, total = 0, currency = '' } = item.source_change ?? {};
  const isOpen = item.awaits_copy || needsNewNumber(item);
  const copied = { copyOf: item.id, ...(isOpen && { sameSale: '' }) };
  if (!document) return { ...templateOf(item), ...copied };
  const { totalAmount = 0 } = document;
  const isOther = standOfTotal({ source_total: { total, currency } }, document) === 'differs';
  const pounds = isOther ? (totalAmount * total) / totalIn(currency, document)! : totalAmount;
  return { ...templateOf({ ...item, document, total: pounds, currency, detail: null }), ...copied };
}

function amountsOf({ document, detail, total }: QueueItem) {
  const { vat, schedule, withheld } = sumsOfTaxes(document?.taxTotals);
  return {
    totalAmount: total || document?.totalAmount || 0,
    netAmount: document?.netAmount ?? detail?.net ?? 0,
    vatAmount: document ? vat : (detail?.vat ?? undefined),
    scheduleTax: schedule,
    whtAmount: withheld,
    charges: document ? chargesOf(document) : [],
  };
}

function chargesOf({
  taxTotals = [],
  extraDiscountAmount = 0,
  totalItemsDiscountAmount = 0,
}: Partial<TaxDocument>) {
  const fees = taxTotals.filter(({ taxType }) => kindOfTax(taxType) === 'fee');
  return [
    ...fees.map(({ taxType, amount }) => ({ name: TAX_NAMES[taxType] ?? taxType, amount })),
    { name: LATE_DISCOUNT, amount: extraDiscountAmount + totalItemsDiscountAmount },
  ].filter(({ amount }) => amount !== 0);
}

/** None where it isn't the same for all lines: the form has one for the whole invoice. */
function withheldRate(lines: readonly Partial<DocumentLine>[]): number {
  const rates = new Set(lines.map(({ taxableItems }) => taxableItems?.find(isWithholding)?.rate ?? 0));
  const [rate = 0] = rates;
  return rates.size === 1 ? rate : 0;
}

function kindOf({ doc_kind, document }: QueueItem) {
  if (doc_kind === 'receipt') return 'receipt';
  return document?.documentType?.endsWith('c') ? 'credit' : 'invoice';
}

function referenceOf({ document, referred = {} }: QueueItem): string {
  const [name = '', ...others] = listOf(fieldsOf(document).references).map(asText);
  return others.length > 0 ? '' : (referred[name]?.uuid ?? name);
}

function lineOf(line: Partial<DocumentLine>): TemplateLine {
  const taxes = line.taxableItems ?? [];
  const vat = taxes.find(({ taxType }) => taxType === 'T1');
  const table = taxes.find(isTableTax);
  const { taxType, subType, rate = 0 } = vat ?? table ?? {};
  return {
    desc: line.description || 'مبيعات',
    code: line.itemCode ?? '',
    unit: line.unitType || 'EA',
    qty: line.quantity || 1,
    unitPrice: line.unitValue?.amountEGP ?? 0,
    discount: line.discount?.amount ?? 0,
    taxType,
    subType,
    rate,
    tableRate: vat && table?.rate,
  };
}

/** The tax authority refused the document, or it was cancelled: it stands for no sale. */
export function isVoid(...statuses: (string | undefined)[]): boolean {
  return /cancel|reject|denied|invalid/i.test(statuses.join(' '));
}
