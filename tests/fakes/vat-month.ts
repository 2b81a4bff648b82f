/*
 * Builds one month of ledger documents along three routes: raw portal documents that go through
 * the archive's normalizer, manual drafts that go through the tax engine's, and ledger documents
 * filled in directly. Small helpers supply the defaults, and the list states what sets each entry
 * apart. The list is built once, when the module loads, so tests that import the same instance
 * share its objects and must not change them.
 */
import { normalizeDocument } from '../../src/archive/normalize/document';
import type { LedgerDocument, ManualDocumentDraft } from '../../src/tax-engine/ledger-document';
import { normalizeManualDocument } from '../../src/tax-engine/manual-document';
import { ledgerDocument } from './ledger-document';

export const OWN_RIN = '100200300';
/**
 * The leading zero survives only as text; as a number this id would lose a digit.
 */
export const SUPPLIER = '012345678';
const BUYER = '400500600';

/** A document of the tax portal with its lines: net amount and VAT rate of each. */
function portalDocument(
  number: string,
  lines: readonly (readonly [net: number, rate: number])[],
  { sale = false, type = 'i' } = {},
): LedgerDocument {
  const own = {
    id: OWN_RIN,
    type: 'B',
    name: 'الشركة',
    address: { street: 'شارع التحرير', governate: 'الجيزة' },
  };
  // Keeps the type and address of `own`. It stands as the receiver of a sale and as the issuer of
  // a purchase.
  const other = { ...own, id: sale ? BUYER : SUPPLIER, name: sale ? 'المشتري' : 'المورد' };
  // Line amounts stay unrounded: 33.335 at 14 percent carries a tax of 4.6669.
  const invoiceLines = lines.map(([net, rate]) => ({
    salesTotal: net,
    netTotal: net,
    total: net * (1 + rate / 100),
    taxableItems: [
      {
        taxType: 'T1',
        subType: rate ? 'V009' : type === 'ei' ? 'V001' : 'V003',
        rate,
        amount: (net * rate) / 100,
      },
    ],
  }));
  // Rounds once, after adding. The 45 lines of P-104 carry 1.44662 VAT each, which makes 65.0979
  // and so 65.1; rounding each line to 1.45 first would give 65.25.
  const sum = (figure: (line: readonly [number, number]) => number) =>
    Math.round(lines.reduce((total, line) => total + figure(line), 0) * 100) / 100;
  const [netAmount, vat] = [sum(([net]) => net), sum(([net, rate]) => (net * rate) / 100)];
  const document = {
    issuer: sale ? own : other,
    receiver: sale ? other : own,
    documentType: type,
    dateTimeIssued: '2026-03-12T09:00:00Z',
    internalID: number,
    invoiceLines,
    netAmount,
    totalSalesAmount: netAmount,
    totalAmount: netAmount + vat,
    taxTotals: [{ taxType: 'T1', amount: vat }],
  };
  // The uuid gets a prefix here, so S-6 becomes U-S-6, while `portal` uses one text for both uuid
  // and internal id. Only the places of issuer and receiver tell a sale from a purchase, so the
  // owner's id goes along.
  return normalizeDocument({ uuid: `U-${number}`, status: 'Valid', typeName: type, document }, OWN_RIN);
}

/**
 * The draft is spread last, so its own fields win over these defaults.
 */
const manual = (draft: ManualDocumentDraft) =>
  normalizeManualDocument({
    dateIssued: '2026-03-20',
    receiverAddr: 'القاهرة',
    issuerAddr: 'طنطا',
    ...draft,
  });
/**
 * Net and VAT are independent defaults, so an entry that changes one has to give the other too:
 * S-5 states 9999 with 1399.86, which is 14 percent. S-2 keeps them, as its 250 less a discount of
 * 150 is again 100.
 */
const portal = (uuid: string, fields: Partial<LedgerDocument>) =>
  ledgerDocument({
    uuid,
    internalId: uuid,
    dateIssued: '2026-03-05T10:00:00Z',
    vatAmount: 14,
    netAmount: 100,
    ...fields,
  });

/** March 2026 with a document of every kind; all its suppliers have tax ids. */
export const VAT_MONTH: readonly LedgerDocument[] = [
  portal('S-1', { counterpartyRin: BUYER, counterpartyName: 'شركة "النور", فرع <b>طنطا</b>\nالرئيسي' }),
  portal('S-2', { counterpartyName: '=1+1', receiverType: 'P', totalSales: 250, totalDiscount: 150 }),
  portal('S-3', { kind: 'debit', counterpartyRin: BUYER }),
  portal('S-4', {
    kind: 'receipt',
    source: 'eta_receipt',
    counterpartyName: 'عميل نقدي (إيصال)',
    receiverType: 'P',
  }),
  portal('S-5', { status: 'cancelled', netAmount: 9999, vatAmount: 1399.86 }),
  portalDocument(
    'S-6',
    [
      [33.335, 14],
      [66.665, 0],
      [10.005, 14],
    ],
    { sale: true },
  ),
  portalDocument(
    'S-7',
    [
      [20, 14],
      [30, 0],
    ],
    { sale: true, type: 'c' },
  ),
  manual({
    id: 'm1',
    internalId: 'S-8',
    counterpartyName: 'Foreign Ltd',
    sapDocTyp: '8',
    lines: [{ unitPrice: 500, subType: 'V001', rate: 0 }],
  }),
  manual({
    id: 'm2',
    internalId: 'S-9',
    counterpartyRin: BUYER,
    priceMode: 'inclusive',
    lines: [{ qty: 3, unitPrice: 33.33, rate: 14, whtRate: 1 }],
  }),
  manual({
    id: 'm5',
    internalId: 'S-10',
    lines: [
      { unitPrice: 100, rate: 14 },
      { unitPrice: 50, subType: 'V003', rate: 0 },
      { unitPrice: 25, taxType: 'T2', rate: 10 },
    ],
  }),
  portalDocument(
    'S-11',
    Array.from({ length: 45 }, () => [10.333, 0] as const),
    { sale: true, type: 'ei' },
  ),

  portalDocument('P-101', [[1000, 14]]),
  portalDocument(
    'P-102',
    [
      [50, 14],
      [70, 0],
    ],
    { type: 'c' },
  ),
  portalDocument(
    'P-103',
    Array.from({ length: 60 }, (_, index) => [10.333 + index, index % 3 ? 14 : 0] as const),
  ),
  portalDocument(
    'P-104',
    Array.from({ length: 45 }, () => [10.333, 14] as const),
  ),
  portal('P-105', {
    direction: 'purchase',
    kind: 'receipt',
    source: 'eta_receipt',
    counterpartyRin: OWN_RIN,
  }),
  manual({
    id: 'm3',
    internalId: '12/أ-77',
    direction: 'purchase',
    kind: 'customs',
    lines: [{ unitPrice: 4000, rate: 14 }],
  }),
  manual({
    id: 'm4',
    internalId: 'P-106',
    direction: 'purchase',
    counterpartyRin: SUPPLIER,
    vatDeductible: false,
    lines: [{ unitPrice: 80, rate: 14 }],
  }),
];
