/*
 * Builds the running figures of a period out of single documents. A caller takes a fresh bucket
 * from `emptyPeriodBucket` and hands it to `applyDocToBucket` with one document after another; the
 * bucket is changed in place, so a document must be passed once per bucket. The status decides
 * first whether the amounts count at all, then the direction leads to `addSale` or `addPurchase`,
 * and last the differences are worked out anew from the totals.
 */
import { numeric, r2 } from '../cents';
import { costOf, incomeOf } from '../document-amounts';
import type { LedgerDocument } from '../ledger-document';
import { isCancelled } from './reconciliation';

/** Counts and sums of a set of documents, in pounds. */
export interface PeriodBucket {
  key: string;
  label: string;
  shortLabel?: string;
  salesInvCount: number;
  salesInvNet: number;
  salesCreditCount: number;
  /** Positive, like every credit note's amounts; the totals below subtract it. */
  salesCreditNet: number;
  salesDebitCount: number;
  salesDebitNet: number;
  salesReceiptCount: number;
  salesReceiptNet: number;
  /** What the sales earn: with the charge for service, less discounts after tax. */
  salesNetTotal: number;
  outputVat: number;
  purchInvCount: number;
  purchInvNet: number;
  purchCreditCount: number;
  purchCreditNet: number;
  purchDebitCount: number;
  purchDebitNet: number;
  /** With the tax that can't be deducted: what the purchases cost. */
  purchNetTotal: number;
  /** Of deductible purchases only. */
  inputVat: number;
  /**
   * Negative when the input tax is the greater: no output tax and 42 of input tax give -42.
   */
  netVat: number;
  grossMargin: number;
  cancelledCount: number;
  /**
   * Documents neither valid, cancelled nor rejected, so those still `submitted` count here too.
   */
  invalidCount: number;
  /**
   * Equals the two counts above plus the seven counts of sales and purchases.
   */
  totalDocs: number;
}

export function emptyPeriodBucket(key: string, label: string): PeriodBucket {
  return {
    key,
    label,
    salesInvCount: 0,
    salesInvNet: 0,
    salesCreditCount: 0,
    salesCreditNet: 0,
    salesDebitCount: 0,
    salesDebitNet: 0,
    salesReceiptCount: 0,
    salesReceiptNet: 0,
    salesNetTotal: 0,
    outputVat: 0,
    purchInvCount: 0,
    purchInvNet: 0,
    purchCreditCount: 0,
    purchCreditNet: 0,
    purchDebitCount: 0,
    purchDebitNet: 0,
    purchNetTotal: 0,
    inputVat: 0,
    netVat: 0,
    grossMargin: 0,
    cancelledCount: 0,
    invalidCount: 0,
    totalDocs: 0,
  };
}

/** Adds a document to the bucket; every sum is rounded after each addition. */
export function applyDocToBucket(bucket: PeriodBucket, doc: LedgerDocument): void {
  bucket.totalDocs += 1;
  if (isCancelled(doc)) bucket.cancelledCount += 1;
  else if (doc.status !== 'valid') bucket.invalidCount += 1;
  else {
    if (doc.direction === 'sale') addSale(bucket, doc);
    else addPurchase(bucket, doc);
    // Must follow the additions, as it reads the new totals. Credit notes can push a purchase
    // total below zero; it then counts as 0, so output tax of 126 with input tax of -14 gives 126.
    bucket.netVat = r2(bucket.outputVat - Math.max(bucket.inputVat, 0));
    bucket.grossMargin = r2(bucket.salesNetTotal - Math.max(bucket.purchNetTotal, 0));
  }
}

function addSale(bucket: PeriodBucket, doc: LedgerDocument): void {
  const net = incomeOf(doc);
  if (doc.kind === 'credit') {
    bucket.salesCreditCount += 1;
    bucket.salesCreditNet = r2(bucket.salesCreditNet + net);
  } else if (doc.kind === 'debit') {
    bucket.salesDebitCount += 1;
    bucket.salesDebitNet = r2(bucket.salesDebitNet + net);
  } else if (doc.kind === 'receipt') {
    bucket.salesReceiptCount += 1;
    bucket.salesReceiptNet = r2(bucket.salesReceiptNet + net);
  } else {
    bucket.salesInvCount += 1;
    bucket.salesInvNet = r2(bucket.salesInvNet + net);
  }
  // The sum of the kind grew by the positive amount; the sign matters for the totals only: an
  // invoice of 1000 and a credit note of 100 leave 900.
  const sign = doc.kind === 'credit' ? -1 : 1;
  bucket.salesNetTotal = r2(bucket.salesNetTotal + sign * net);
  bucket.outputVat = r2(bucket.outputVat + sign * numeric(doc.vatAmount));
}

function addPurchase(bucket: PeriodBucket, doc: LedgerDocument): void {
  const net = costOf(doc);
  if (doc.kind === 'credit') {
    bucket.purchCreditCount += 1;
    bucket.purchCreditNet = r2(bucket.purchCreditNet + net);
  } else if (doc.kind === 'debit') {
    bucket.purchDebitCount += 1;
    bucket.purchDebitNet = r2(bucket.purchDebitNet + net);
  } else {
    // Purchase receipts land here as well, since this side has no count of their own.
    bucket.purchInvCount += 1;
    bucket.purchInvNet = r2(bucket.purchInvNet + net);
  }
  const sign = doc.kind === 'credit' ? -1 : 1;
  bucket.purchNetTotal = r2(bucket.purchNetTotal + sign * net);
  // A purchase of 50 with 7 of tax that can't be deducted leaves this sum as it is; its 57 are in
  // the net total.
  if (doc.vatDeductible) bucket.inputVat = r2(bucket.inputVat + sign * numeric(doc.vatAmount));
}
