import type { LedgerDocument } from '../../tax-engine/ledger-document';
import type { ManualForm } from './manual-form';

/** What the owner still has to do, and the field where he does it. */
export interface Missing {
  text: string;
  field?: string;
}

/** Null when the document can be stored. */
export function missingIn(form: ManualForm, { totalSales, netAmount }: LedgerDocument): Missing | null {
  if (!form.counterpartyName.trim())
    return { text: 'اكتب اسم العميل أو المورد.', field: 'acc-man-party-name' };
  if (totalSales <= 0 && netAmount <= 0)
    return {
      text: 'أدخل سعر وحدة أكبر من صفر في بند واحد على الأقل.',
      field: 'acc-man-unitPrice-0',
    };
  return null;
}
