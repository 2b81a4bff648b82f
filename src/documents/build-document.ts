import { computeLine, type LineSpec } from './line';
import { copyPlain, type Money, money, type Numeric, parseScaled, type Scaled } from './money';
import type { Party, TaxDocument } from './tax-document';

/** A document's header before any arithmetic. */
export interface DocumentHeader {
  issuer?: Party;
  receiver?: Party;
  documentType?: string;
  dateTimeIssued?: string;
  taxpayerActivityCode?: string;
  internalId?: string;
  internalID?: string;
  /** Further members of the document, such as the delivery date of an export. */
  headerExtra?: Record<string, unknown>;
  references?: readonly string[];
}

/** A fictional seller; it has no real tax id. */
const issuer: Party = {
  address: {
    branchID: '0',
    country: 'EG',
    governate: 'Cairo',
    regionCity: 'Nasr City',
    street: 'Sample Street',
    buildingNumber: '10',
  },
  type: 'B',
  id: '123456789',
  name: 'Seller Co',
};

/** The number in a tax type's code: 10 for T10. */
function taxNum(taxType: string): number {
  return Number(/^.([0-9]+)/.exec(taxType)?.[1] ?? 0);
}

/** Raises "bad amount" when any figure cannot be read. */
export function buildDocument(
  header: DocumentHeader = {},
  lines: readonly LineSpec[] = [],
  extraDiscount?: Numeric,
): TaxDocument<Money> {
  const computed = lines.map(computeLine);
  const sum = (figure: 'sales' | 'disc' | 'net' | 'idisc' | 'total'): Scaled =>
    computed.reduce((total, { calc }) => total + calc[figure], 0n);
  const taxes = new Map<string, Scaled>();
  for (const { calc } of computed) {
    for (const [taxType, amount] of calc.taxes) taxes.set(taxType, (taxes.get(taxType) ?? 0n) + amount);
  }
  const discount = parseScaled(extraDiscount);
  const references = Array.isArray(header.references) ? [...header.references] : [];

  return {
    issuer: copyPlain(header.issuer ?? issuer),
    receiver: copyPlain(header.receiver),
    documentType: header.documentType,
    documentTypeVersion: '1.0',
    dateTimeIssued: header.dateTimeIssued,
    taxpayerActivityCode: header.taxpayerActivityCode || '6201',
    internalID: header.internalId ?? header.internalID,
    ...header.headerExtra,
    ...(references.length > 0 && { references }),
    invoiceLines: computed.map(({ line }) => line),
    totalSalesAmount: money(sum('sales')),
    totalDiscountAmount: money(sum('disc')),
    netAmount: money(sum('net')),
    taxTotals: [...taxes]
      .sort(([a], [b]) => taxNum(a) - taxNum(b))
      .map(([taxType, amount]) => ({ taxType, amount: money(amount) })),
    extraDiscountAmount: money(discount),
    totalItemsDiscountAmount: money(sum('idisc')),
    totalAmount: money(sum('total') - discount),
  };
}
