import { documentFromSpec } from '../../src/documents/document-from-spec';
import type { LineSpec } from '../../src/documents/line';
import type { TaxEntry } from '../../src/documents/line-taxes';
import type { TaxDocument } from '../../src/documents/tax-document';

const VAT = { taxType: 'T1', subType: 'V009', rate: 14 };
const EXEMPT = { taxType: 'T1', subType: 'V003', rate: 0 };
const TABLE = { taxType: 'T2', subType: 'Tbl01', rate: 8 };
const withheld = (rate: number, subType: string) => ({ taxType: 'T4', subType, rate });

interface Kind {
  taxes: readonly TaxEntry[] | ((line: number) => readonly TaxEntry[]);
  line?: LineSpec;
  extraDiscount?: number;
  isExport?: boolean;
}

/** The taxes, fees and discounts that invoices have. */
const KINDS = {
  'VAT alone': { taxes: [VAT] },
  'exempt goods': { taxes: [EXEMPT] },
  'three VAT rates': {
    taxes: (line) => [[VAT], [EXEMPT], [{ taxType: 'T1', subType: 'V010', rate: 5 }]][line % 3]!,
  },
  'table tax beside VAT': { taxes: [TABLE, VAT] },
  'table tax alone': { taxes: [{ ...TABLE, rate: 10 }] },
  'table tax as a fixed sum': { taxes: [VAT, { taxType: 'T3', subType: 'Tbl02', amount: 7.5 }] },
  'a service charge': { taxes: [{ taxType: 'T9', subType: 'SC01', rate: 12 }, VAT] },
  'an untaxed fee': { taxes: [VAT, { taxType: 'T20', subType: 'OF04', amount: 2.25 }] },
  'a discount before tax': { taxes: [VAT], line: { discAmount: 3.5 } },
  'a discount after tax': { taxes: [VAT], line: { itemsDiscount: 1.5 }, extraDiscount: 5 },
  withholding: { taxes: [VAT, withheld(1, 'W001')] },
  'exempt goods with withholding': { taxes: [EXEMPT, withheld(3, 'W004')] },
  'two withholding rates': {
    taxes: (line) => [VAT, line % 2 ? withheld(3, 'W004') : withheld(1, 'W001')],
  },
  'an export': { taxes: [{ taxType: 'T1', subType: 'V001', rate: 0 }], isExport: true },
} satisfies Record<string, Kind>;

export type InvoiceKind = keyof typeof KINDS;

export const INVOICE_KINDS = Object.keys(KINDS) as InvoiceKind[];

/** An invoice of a kind, with so many lines at prices of their own. */
export function invoiceOf(name: InvoiceKind, lines: number): TaxDocument {
  const kind: Kind = KINDS[name];
  const { taxes, line, extraDiscount, isExport = false } = kind;
  return documentFromSpec({
    receiver: isExport
      ? { type: 'F', id: 'DE-1', name: 'Berlin GmbH', address: { country: 'DE', street: 'Hauptstr. 1' } }
      : { type: 'B', id: '204118736', name: 'دلتا', address: { country: 'EG', street: 'طنطا' } },
    documentType: 'i',
    internalId: 'INV-1',
    dateTimeIssued: '2026-12-20T10:00:00Z',
    ...(extraDiscount && { extraDiscount }),
    lines: Array.from({ length: lines }, (_, index) => ({
      description: `صنف ${index + 1}`,
      itemCode: 'EG-204118736-1',
      unitType: 'KGM',
      quantity: 1 + (index % 4),
      unitPriceEgp: (1999 + index * 37) / 100,
      ...line,
      taxes: typeof taxes === 'function' ? taxes(index) : taxes,
    })),
  });
}
