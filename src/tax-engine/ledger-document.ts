export type Direction = 'sale' | 'purchase';
export type DocumentKind = 'invoice' | 'credit' | 'debit' | 'receipt' | 'customs';

/** Earlier versions kept no more lines of a portal document; its amounts count them all. */
export const MOST_ONCE_KEPT = 40;

/** One line of a document, in pounds. Withholding of a manual line follows it as a T4 line of its own. */
export interface LedgerLine {
  desc: string;
  sales: number;
  disc: number;
  net: number;
  taxType: string;
  subType: string;
  rate: number;
  tax: number;
  total: number;
  code?: string;
  unit?: string;
  qty?: number;
  unitPriceForeign?: number;
  whtRate?: number;
  whtTax?: number;
  /** Percent of table tax beside the line's VAT; this and what follows only of the portal's lines. */
  tableRate?: number;
  /** In pounds, to five decimals: the price of one unit, and the discount before taxes. */
  unitPrice?: number;
  discount?: number;
}

/** What only the portal's archive sets. */
interface PortalFields {
  pendingAction: '' | 'cancel_requested' | 'reject_requested';
  statusReason: string;
  /** Whether the portal named a status, and a document type. */
  hasExplicitStatus: boolean;
  hasExplicitKind: boolean;
  cancelRequestDate: string;
  rejectRequestDate: string;
  /** Whether the archive still has to fetch the full document. */
  needsHydrate: boolean;
  rawConfirmedZero: boolean;
  /** Of a buyer abroad: his number there, which may hold letters, and his country's two letters. */
  foreignId: string;
  receiverCountry: string;
  /** What it bears of each fee, by the fee's type such as T9, if it bears any. */
  fees: Readonly<Record<string, number>>;
  /** When it came although its month had been read whole, or began or ceased to count. */
  lateAt: number;
}

/** What invoices and notes carry, whoever entered them, but no receipts of the portal. */
interface InvoiceFields {
  receiverAddr: string;
  issuerAddr: string;
  missingAddress: boolean;
  taxSubTypes: string[];
  isExport: boolean;
  /** Whether lines carry different VAT rates. */
  isMixed: boolean;
  lines: LedgerLine[];
}

/** What only documents carry that the owner entered. */
interface ManualFields {
  id: string;
  isManual: boolean;
  dueDate: string;
  counterpartyNationalId: string;
  counterpartyFileNo: string;
  counterpartyPhone: string;
  whtNatureCode: string;
  currency: string;
  /** Pounds for one unit of the currency. */
  fxRate: number;
  /** Whether unit prices hold the line's tax. */
  priceMode: 'exclusive' | 'inclusive';
  foreignNetAmount: number;
  foreignTotalAmount: number;
  paymentStatus: 'paid' | 'unpaid' | 'partial';
  paidAmount: number;
  paymentMethod: string;
  referenceNo: string;
  notes: string;
  /** The codes of the core-taxation portal's upload sheet. */
  sapDocTyp: string;
  sapTaxTyp: string;
  sapTypSch: string;
  sapStatTyp: string;
  sapCommTyp: string;
  sapProductName: string;
  sapProductCode: string;
  sapUnit: string;
}

/**
 * A sales or purchase document of the books: from the tax portal's archive, or entered by the owner.
 * Amounts are pounds. A credit note carries positive amounts, and whoever adds up documents subtracts it.
 */
export interface LedgerDocument extends Partial<InvoiceFields & PortalFields & ManualFields> {
  uuid: string;
  internalId: string;
  source: 'manual' | 'manual_import' | 'eta_portal' | 'eta_receipt';
  direction: Direction;
  kind: DocumentKind;
  /** Tax figures count a document only while this is "valid". */
  status: string;
  /** A date, or the portal's date and time as received; empty when it gave none. */
  dateIssued: string;
  monthKey: string;
  quarterKey: string;
  year: string;
  counterpartyName: string;
  /** Digits only. */
  counterpartyRin: string;
  receiverType: string;

  totalSales: number;
  totalDiscount: number;
  /** After discount, before taxes. */
  netAmount: number;
  vatAmount: number;
  /** The table taxes T2 and T3. */
  scheduleTax: number;
  /** Income tax that the buyer withheld. */
  whtAmount: number;
  /** Net, VAT and table tax, less what was withheld. */
  totalAmount: number;
  /** In percent; 0 when nothing is withheld. */
  whtRate: number;
  /** Whether a purchase's VAT may be deducted; false on every sale. */
  vatDeductible: boolean;
  hydrated: boolean;
  /** Refused by the authority, which took it later under the same number; only the merged ledger tells. */
  isRepaired?: boolean;

  /**
   * When the document was handed to the signing queue. Once signed it comes back from the portal under
   * another uuid, and this tells `mergeLedgerDocs` that the two are one. Whoever saves an edit keeps it.
   */
  signingRequestedAt?: number;
  /** Of an own document: the portal's that it is, and those that it isn't, as its owner said. An edit keeps both. */
  portalUuid?: string;
  otherUuids?: readonly string[];
  /** The portal's document that it was copied from. */
  copiedUuid?: string;
  /** It stands for those receipts of its month that the portal gives no more. */
  isRest?: boolean;
  /** Its id in the invoice queue, until the owner has refused it there and decided that the sale stays. */
  queueItem?: string;
  /** It was refused there and still counts: only open books tell. */
  isRefused?: boolean;
  /** It was copied there, and comes back under this number: only open books tell. */
  copiedAs?: string;
  /** The returns that were filed before it came or was withdrawn: only open books tell. */
  filedBefore?: readonly string[];
}

export type ManualDocument = LedgerDocument & InvoiceFields & ManualFields;

type FromSource = Partial<Pick<LedgerDocument, 'source'>>;

/** Tills write e-receipts all day long, and go on with their numbers themselves. */
export const isOfTill = ({ source }: FromSource) => source === 'eta_receipt';

/** Orders documents to copy: a day of a till's would leave no room for what somebody wrote. */
export const tillsLast = (one: FromSource, other: FromSource) =>
  Number(isOfTill(one)) - Number(isOfTill(other));

/** A figure as a form gives it. */
type Figure = number | string;

export interface ManualLineDraft {
  desc?: string;
  code?: string;
  unit?: string;
  qty?: Figure;
  unitPrice?: Figure;
  net?: Figure;
  disc?: Figure;
  discount?: Figure;
  taxType?: string;
  subType?: string;
  rate?: Figure;
  whtRate?: Figure;
  /** The whole line's table tax of type T3. */
  fixedTax?: Figure;
}

/** What the invoice composer collects; `normalizeManualDocument` makes the document from it. */
export interface ManualDocumentDraft {
  id?: string;
  uuid?: string;
  direction?: string;
  kind?: string;
  status?: string;
  internalId?: string;
  dateIssued?: string;
  dueDate?: string;
  currency?: string;
  fxRate?: Figure;
  priceMode?: string;
  counterpartyName?: string;
  counterpartyRin?: string;
  counterpartyNationalId?: string;
  counterpartyFileNo?: string;
  counterpartyPhone?: string;
  receiverType?: string;
  address?: string;
  receiverAddr?: string;
  issuerAddr?: string;
  sapDocTyp?: string;
  sapTaxTyp?: string;
  sapTypSch?: string;
  sapStatTyp?: string;
  sapCommTyp?: string;
  whtNatureCode?: string;
  /** For lines that name no rate of their own. */
  whtRate?: Figure;
  vatDeductible?: boolean;
  paymentStatus?: string;
  paidAmount?: Figure;
  paymentMethod?: string;
  referenceNo?: string;
  notes?: string;
  productName?: string;
  productCode?: string;
  unit?: string;
  lines?: ManualLineDraft[];
  /** Read when there are no lines: the document is then one line made of these. */
  qty?: Figure;
  unitPrice?: Figure;
  netAmount?: Figure;
  discount?: Figure;
  taxType?: string;
  subType?: string;
  vatRate?: Figure;
}
