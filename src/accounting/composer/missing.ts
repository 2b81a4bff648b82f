import { digitsOf } from '../../shared/typed-figure';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { isAbroad, type ManualForm } from './manual-form';

/** What the owner still has to do, and the field where he does it. */
export interface Missing {
  text: string;
  field?: string;
}

/** Null when the document can be stored. */
export function missingIn(form: ManualForm, { totalSales, netAmount }: LedgerDocument): Missing | null {
  if (!form.counterpartyName.trim())
    return { text: 'اكتب اسم العميل أو المورد.', field: 'acc-man-party-name' };
  if (hasHalfANumber(form))
    return { text: 'الرقم الضريبي لازم يكون 9 أرقام. كمّله أو امسحه.', field: 'acc-man-party-rin' };
  if (totalSales <= 0 && netAmount <= 0)
    return {
      text: 'أدخل سعر وحدة أكبر من صفر في بند واحد على الأقل.',
      field: 'acc-man-unitPrice-0',
    };
  return null;
}

/** It would only be refused later, or signed as it is. An older document is left with what it has. */
function hasHalfANumber(form: ManualForm): boolean {
  const { length } = digitsOf(form.counterpartyRin);
  return ![0, 9].includes(length) && !form.id && form.kind !== 'customs' && !isAbroad(form);
}
