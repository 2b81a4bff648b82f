import { NON_TAXABLE, TAX_SUBTYPES, TAXABLE_FEES } from '../documents/codes/taxes';
import { numeric, r2 } from './cents';
import type { LedgerDocument } from './ledger-document';
import { otherCharges } from './other-charges';

/** What a hotel or restaurant charges for service, with VAT on it and without: its own income, as no other fee is. */
const SERVICE_CHARGES = ['T9', 'T17'];
const FEES = [...SERVICE_CHARGES, ...TAXABLE_FEES, ...NON_TAXABLE];
const VAT_RATE = 0.14;

/** VAT and table taxes. */
export function taxOf({ vatAmount, scheduleTax }: LedgerDocument): number {
  return r2(numeric(vatAmount) + numeric(scheduleTax));
}

/** What VAT is taken of: the net, and the fees that bear it. */
export function vatBaseOf(doc: LedgerDocument): number {
  return r2(numeric(doc.netAmount) + sumOf(feesOf(doc), TAXABLE_FEES));
}

/** What a sale earns. */
export function incomeOf(doc: LedgerDocument): number {
  return r2(numeric(doc.netAmount) + sumOf(feesOf(doc), SERVICE_CHARGES) - lateDiscountOf(doc));
}

/** What a purchase costs: its fees belong to it, and tax that can't be deducted. */
export function costOf(doc: LedgerDocument): number {
  const lostTax = doc.vatDeductible ? 0 : taxOf(doc);
  return r2(numeric(doc.netAmount) + allFeesOf(doc) + lostTax - lateDiscountOf(doc));
}

/** The fees of a sale that its seller only passes on. */
export function passedOnFeesOf(doc: LedgerDocument): number {
  return r2(allFeesOf(doc) - sumOf(feesOf(doc), SERVICE_CHARGES));
}

function allFeesOf(doc: LedgerDocument): number {
  const fees = feesOf(doc);
  return r2(sumOf(fees, Object.keys(fees)));
}

/** A discount that was given after tax: what the total lacks. */
function lateDiscountOf(doc: LedgerDocument): number {
  return doc.totalAmount ? Math.max(-otherCharges(doc, allFeesOf(doc)), 0) : 0;
}

type Fees = NonNullable<LedgerDocument['fees']>;

/** By type. The archive kept none at first: then the total holds them, and their subtypes or the VAT tell which. */
export function feesOf(doc: LedgerDocument): Fees {
  if (doc.fees) return doc.fees;
  const fee = otherCharges(doc);
  if (fee <= 0) return {};
  const isNamed = (type: string) =>
    TAX_SUBTYPES[type]!.some((subType) => doc.taxSubTypes?.includes(subType.toUpperCase()));
  const isTaxed = Math.abs((doc.netAmount + fee) * VAT_RATE - doc.vatAmount) < 0.03;
  return { [FEES.find(isNamed) ?? (isTaxed ? 'T9' : 'T17')]: fee };
}

function sumOf(fees: Fees, types: readonly string[]): number {
  return types.reduce((total, type) => total + (fees[type] ?? 0), 0);
}
