/*
 * Collects the taxes of one document into a single DocumentTaxes object that the helpers fill in
 * as they go. Tax totals are added first, then the lines, from the portal's body or else from the
 * ledger's form, and last the header where there are no lines. Every amount passes through addTax,
 * which also notes the types. Since totals and lines tell the same taxes, readTaxes keeps the sums
 * of the totals and puts them back after the lines.
 */
import { TAXABLE_FEES } from '../../documents/codes/taxes';
import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { numeric, r2 } from '../../tax-engine/cents';
import type { ExporterDocument } from '../document/exporter-document';
import { codeOf, taxTypeOf } from '../document/reading';

export interface Model10Line {
  desc: string;
  sales: number;
  disc: number;
  net: number;
  /** The VAT rate in percent, and the VAT; a withholding line has none. */
  rate: number;
  tax: number;
  t4Tax: number;
  total: number;
  /**
   * Lines from the body have T1 even when they bear no VAT; those of the ledger keep their own
   * type.
   */
  taxType: string;
  subType: string;
}

export interface DocumentTaxes {
  lines: Model10Line[];
  /**
   * The sums are not rounded here; that is left to the caller.
   */
  vat: number;
  withheld: number;
  /** The fees that bear VAT themselves. */
  fees: number;
  /** Every type and subtype of tax that the document names. */
  types: Set<string>;
  subTypes: Set<string>;
}

/** The document's lines with its VAT (T1), withholding (T4) and fees, by its own totals where it has them. */
export function readTaxes(doc: ExporterDocument, body: Fields): DocumentTaxes {
  const taxes: DocumentTaxes = {
    ...{ lines: [], vat: 0, withheld: 0, fees: 0 },
    ...{ types: new Set(), subTypes: new Set() },
  };
  // The first list with entries is used alone. The two are not merged, or a tax told in both would
  // count twice.
  const totals = [body.taxTotals, doc.taxTotals].map(listOf).find((list) => list.length > 0) ?? [];
  for (const { taxType, amount } of totals.map(fieldsOf)) addTax(taxes, taxTypeOf(taxType), numeric(amount));

  // Taken before the lines are read, because reading them adds to the same sums.
  const { vat, withheld, fees } = taxes;
  // A body with an empty invoiceLines still goes before doc.lines, and then the header is asked.
  taxes.lines = Array.isArray(body.invoiceLines)
    ? body.invoiceLines.map((line) => portalLine(taxes, fieldsOf(line)))
    : listOf(doc.lines).map((line) => ledgerLine(taxes, fieldsOf(line)));
  // Without this, totals of 14 and a line of 14 would give 28. Types and subtypes found in the
  // lines stay.
  if (totals.length > 0) Object.assign(taxes, { vat, withheld, fees });
  if (taxes.lines.length === 0) addHeaderTaxes(taxes, doc);
  return taxes;
}

/**
 * The type is noted even when the amount is zero.
 */
function addTax(taxes: DocumentTaxes, type: string, amount: number, subType = ''): void {
  taxes.types.add(type);
  if (subType) taxes.subTypes.add(subType);
  if (type === 'T1') taxes.vat += amount;
  if (type === 'T4') taxes.withheld += amount;
  if (TAXABLE_FEES.includes(type)) taxes.fees += amount;
}

function portalLine(taxes: DocumentTaxes, line: Fields): Model10Line {
  const vat = { rate: 0, tax: 0, subType: '' };
  let withheld = 0;
  // A line can bear several taxes, and T4 is summed apart from T1. Any other type only reaches the
  // document's sums and types, not the line.
  for (const item of listOf(line.taxableItems).map(fieldsOf)) {
    const type = taxTypeOf(item.taxType);
    const amount = numeric(item.amount);
    const subType = codeOf(item.subType);
    addTax(taxes, type, amount, type === 'T1' || type === 'T4' ? subType : '');
    if (type === 'T4') withheld += amount;
    if (type !== 'T1') continue;
    // With several T1 items the last rate stands, while their amounts add up.
    vat.rate = numeric(item.rate);
    vat.tax += amount;
    vat.subType = subType || vat.subType;
  }
  const net = numeric(line.netTotal);
  const disc = numeric(line.itemsDiscount ?? fieldsOf(line.discount).amount);
  return {
    desc: asText(line.description),
    sales: numeric(line.salesTotal ?? net + disc),
    disc,
    net,
    rate: vat.rate,
    tax: r2(vat.tax),
    t4Tax: r2(withheld),
    total: numeric(line.total ?? net + vat.tax),
    taxType: 'T1',
    subType: vat.subType,
  };
}

/**
 * Here a line bears one tax, whose type decides whether the amount lands in tax or in t4Tax.
 */
function ledgerLine(taxes: DocumentTaxes, line: Fields): Model10Line {
  const taxType = taxTypeOf(line.taxType);
  const subType = codeOf(line.subType);
  const disc = numeric(line.disc ?? line.itemsDiscount ?? fieldsOf(line.discount).amount);
  const givenSales = line.sales ?? line.salesTotal;
  // Without a net, sales of 200 less a discount of 20 give 180, and never less than 0.
  const net = numeric(line.net ?? line.netTotal ?? Math.max(numeric(givenSales) - disc, 0));
  const rate = numeric(line.rate);
  // A missing tax follows from the rate: 200 at 14% gives 28.
  const tax = numeric(line.tax ?? (net * rate) / 100);
  addTax(taxes, taxType, tax, subType);
  const isVat = taxType === 'T1';
  return {
    desc: asText(line.desc ?? line.description),
    sales: numeric(givenSales ?? net + disc),
    disc,
    net,
    rate: isVat ? rate : 0,
    tax: isVat ? r2(tax) : 0,
    t4Tax: taxType === 'T4' ? r2(tax) : 0,
    total: numeric(line.total ?? net + (isVat ? tax : 0)),
    taxType,
    subType,
  };
}

/** A document without lines tells its taxes in its header alone. */
function addHeaderTaxes(taxes: DocumentTaxes, doc: ExporterDocument): void {
  const vat = numeric(doc.vatAmount ?? doc.taxAmount);
  // Only fills a gap: VAT already found in the totals is not added again.
  if (taxes.vat === 0 && vat > 0) addTax(taxes, 'T1', vat);
  const withheld = numeric(doc.whtAmount);
  if (taxes.withheld === 0 && withheld > 0) addTax(taxes, 'T4', withheld);
}
