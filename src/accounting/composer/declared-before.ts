import { isolated } from '../../shared/text';
import { filingId, filingStateOf } from '../../tax-engine/filings/filing-records';
import { ownDocument } from '../../tax-engine/merge-ledger';
import type { CompanyBooks } from '../records';
import { vatReturnsIn } from '../vat-returns';
import type { ManualForm } from './manual-form';
import type { Missing } from './missing';

/** The VAT return that declares a month, if it was filed; else empty. */
export function filedReturnOf(month: string, records: CompanyBooks): string {
  const period = vatReturnsIn(records)(month);
  return filingStateOf(records.filings, filingId('vat10', period)).filed ? period : '';
}

/** A document of a VAT return that was filed, and that another one would declare again under its new date. */
export function declaredBefore({ id, dateIssued }: ManualForm, records: CompanyBooks): Missing | null {
  const stored = records.manualDocs.find((doc) => (doc.id || doc.uuid) === id);
  if (!stored) return null;
  const filed = filedReturnOf(ownDocument(stored).monthKey, records);
  const next = vatReturnsIn(records)(dateIssued.slice(0, 7));
  if (!filed || next === filed) return null;
  return {
    text: `المستند ده محسوب في إقرار ${isolated(filed)} اللي اتقدّم، وبتاريخه الجديد هيتحسب تاني في إقرار ${isolated(next)}. لو ده قصدك اضغط تاني، وعدّل الإقرار اللي اتقدّم.`,
    field: 'acc-man-date',
  };
}
