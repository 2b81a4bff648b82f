/*
 * Builds tax documents of named kinds for tests. `invoiceOf` looks up a kind's taxes, discounts
 * and buyer, lays them over as many generated lines as asked, and passes the result to
 * `documentFromSpec`. The lines vary by their index alone, so the same name and count give the
 * same input.
 */
import { addressIn, wholeAddress } from '../../src/documents/buyer';
import { documentFromSpec } from '../../src/documents/document-from-spec';
import type { LineSpec } from '../../src/documents/line';
import type { TaxEntry } from '../../src/documents/line-taxes';
import type { Party, TaxDocument } from '../../src/documents/tax-document';

const VAT = { taxType: 'T1', subType: 'V009', rate: 14 };
const EXEMPT = { taxType: 'T1', subType: 'V003', rate: 0 };
const TABLE = { taxType: 'T2', subType: 'Tbl01', rate: 8 };
const withheld = (rate: number, subType: string) => ({ taxType: 'T4', subType, rate });

/**
 * The country defaults to Egypt, so just a foreign buyer has to name one.
 */
const buyer = (type: string, id: string, name: string, address: string, country = 'EG'): Party => ({
  ...{ type, id, name },
  address: wholeAddress(addressIn(address, country), type),
});
const COMPANY = buyer('B', '204118736', 'دلتا', '15 شارع النصر، المنصورة');
/** As other systems write an address: in its parts. */
const IN_PARTS = {
  ...COMPANY,
  address: {
    ...{ country: 'EG', governate: 'الدقهلية', regionCity: 'المنصورة' },
    ...{ street: 'شارع النصر', buildingNumber: '15' },
  },
};
const PERSON = buyer('P', '29001011234567', 'منى', 'عمارة 1، شارع 9 - المعادي');
const ABROAD = buyer('F', 'DE 123-456789', 'Berlin GmbH', 'Hauptstr. 1, Berlin', 'DE');

interface Kind {
  /**
   * Either one list for all lines, or a function of the line's index, which starts at 0.
   */
  taxes: readonly TaxEntry[] | ((line: number) => readonly TaxEntry[]);
  /**
   * Laid over the generated fields of every line, except `taxes`, which is set afterwards.
   */
  line?: LineSpec;
  /**
   * Belongs to the document as a whole, not to a line.
   */
  extraDiscount?: number;
  receiver?: Party;
}

/** The taxes, fees and discounts that invoices have, and their buyers. */
const KINDS = {
  'VAT alone': { taxes: [VAT] },
  'exempt goods': { taxes: [EXEMPT], receiver: PERSON },
  'three VAT rates': {
    taxes: (line) => [[VAT], [EXEMPT], [{ taxType: 'T1', subType: 'V010', rate: 5 }]][line % 3]!,
  },
  'table tax beside VAT': { taxes: [TABLE, VAT], receiver: IN_PARTS },
  'table tax alone': { taxes: [{ ...TABLE, rate: 10 }] },
  'table tax as a fixed sum': { taxes: [VAT, { taxType: 'T3', subType: 'Tbl02', amount: 7.5 }] },
  'a service charge': { taxes: [{ taxType: 'T9', subType: 'SC01', rate: 12 }, VAT] },
  'an untaxed fee': { taxes: [VAT, { taxType: 'T20', subType: 'OF04', amount: 2.25 }] },
  'a discount before tax': { taxes: [VAT], line: { discRate: 7.5 } },
  'a discount after tax': { taxes: [VAT], line: { itemsDiscount: 1.5 }, extraDiscount: 5 },
  withholding: { taxes: [VAT, withheld(1, 'W001')] },
  'exempt goods with withholding': { taxes: [EXEMPT, withheld(3, 'W004')] },
  'two withholding rates': {
    // Even indexes withhold 1%, odd ones 3%; a single line shows just the first.
    taxes: (line) => [VAT, line % 2 ? withheld(3, 'W004') : withheld(1, 'W001')],
  },
  'an export': { taxes: [{ taxType: 'T1', subType: 'V001', rate: 0 }], receiver: ABROAD },
  'an export in dollars': {
    taxes: [{ taxType: 'T1', subType: 'V001', rate: 0 }],
    line: { currency: 'USD', sold: 12.5, fx: 50.1234 },
    receiver: ABROAD,
  },
} satisfies Record<string, Kind>;

/**
 * `satisfies` keeps the literal keys, so a new entry in `KINDS` joins this type and the list below
 * by itself.
 */
export type InvoiceKind = keyof typeof KINDS;

export const INVOICE_KINDS = Object.keys(KINDS) as InvoiceKind[];

const QUANTITIES = [12.5, 0.333, 1, 2400];
const UNITS = ['KGM', 'EA', 'M'];

/** An invoice of a kind, with so many lines of different quantities, units and prices. */
export function invoiceOf(name: InvoiceKind, lines: number): TaxDocument {
  const { taxes, line, extraDiscount, receiver = COMPANY }: Kind = KINDS[name];
  // Prices start at 19.99047 and rise by 0.37013 a line, so the second is 20.3606. Lines with an
  // odd index have a very long description.
  return documentFromSpec({
    receiver,
    documentType: 'i',
    internalId: 'INV-1',
    dateTimeIssued: '2026-12-20T10:00:00Z',
    ...(extraDiscount && { extraDiscount }),
    lines: Array.from({ length: lines }, (_, index) => ({
      description: `صنف ${index + 1}${' بوصف طويل'.repeat(20 * (index % 2))}`,
      itemCode: 'EG-204118736-1',
      unitType: UNITS[index % UNITS.length]!,
      quantity: QUANTITIES[index % QUANTITIES.length]!,
      unitPriceEgp: (1_999_047 + index * 37_013) / 100_000,
      ...line,
      taxes: typeof taxes === 'function' ? taxes(index) : taxes,
    })),
  });
}
