import { digitsOf } from '../../shared/typed-figure';
import { numeric } from '../../tax-engine/cents';
import type { ExporterDocument } from '../document/exporter-document';
import { isRegistration } from './party-memory';

/**
 * Whether a purchase bears VAT that the company may not deduct, so that it must stay off the VAT return.
 * A portal invoice that merely lacks its supplier's number doesn't count: the number may be found yet.
 */
export function isNonDeductiblePurchase(doc: ExporterDocument): boolean {
  if (doc.vatDeductible !== false || numeric(doc.vatAmount ?? doc.taxAmount) <= 0) return false;
  return doc.source !== 'eta_portal' || isRegistration(digitsOf(doc.counterpartyRin));
}
