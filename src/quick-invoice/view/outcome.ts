import type { QuickInvoiceReply } from '../../localfirst/invoice/quick-invoice';
import { hasProblemText, problemText } from '../../queue/problem-texts';
import { LEAVES_FROM_COMPUTER } from '../../shared/not-on-phone';
import { isInPhoneApp } from '../../shared/view/host-os';
import { announce } from '../../shared/view/status-line';

type Created = Extract<QuickInvoiceReply, { ok: true }>;

/** The table shows the invoice, but maybe not in the filter that is on. */
export function tellOutcome({ internal_id, status, problems }: Created, approve: boolean): void {
  if (status === 'approved') {
    const next = isInPhoneApp() ? LEAVES_FROM_COMPUTER : 'هتتوقّع وتتبعت لوحدها مع الإدخال الجاي.';
    announce(`الفاتورة ${internal_id} اتعتمدت، و${next}`, 'ok');
  } else if (!approve) announce(`الفاتورة ${internal_id} محفوظة في الطابور لمراجعتك.`, 'ok');
  else {
    const reason = problems.filter(hasProblemText).map(problemText).join('، ');
    announce(`الفاتورة ${internal_id} مستنياك في الطابور${reason && `: ${reason}`}.`, 'wait');
  }
}
