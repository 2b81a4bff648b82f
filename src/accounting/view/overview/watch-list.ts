import { cardHead } from '../../../shared/view/card';
import { pill, type Tone } from '../../../shared/view/pill';
import { html, type TemplateResult } from '../../../shared/view/render';
import type { Overview } from '../../figures/overview';
import { type STATUSES, showAllOf } from '../ledger/filters';
import { row } from '../parts/rows';
import type { Work } from '../work';

/** What of the period needs the owner's eye; each count leads to its documents. */
export function watchList(work: Work, overview: Overview): TemplateResult {
  const { inQuestion, withOpenTax, refused, afterFiling, withoutAddress } = overview;
  const { pendingRequests, cancellable, cancelled } = overview;
  const line = (title: string, count: number, tone: Tone, open?: () => void) =>
    row({ title, state: pill(String(count), tone), open });
  const ledger = (status: keyof typeof STATUSES) => () => {
    showAllOf(status);
    work.openTab('ledger');
  };
  return html`<section class="card">
    ${cardHead({ title: 'يحتاج مراجعتك الآن', note: 'مطابقة سريعة للفترة المختارة' })}
    <div id="acc-recon-list" class="acc-rows">
      ${line('فواتير غير صالحة أو قيد المراجعة', inQuestion, inQuestion ? 'bad' : 'ok', ledger('in_question'))}
      ${withOpenTax ? line('مستندات لم تصل تفاصيل ضريبتها من البوابة', withOpenTax, 'wait', () => work.openTab('annual')) : ''}
      ${refused ? line('مبيعات رفضتها في طابور الفواتير ولسه محسوبة', refused, 'wait', ledger('refused_in_queue')) : ''}
      ${afterFiling ? line('مستندات وصلت أو اتلغت بعد تقديم إقرارها', afterFiling, 'wait', ledger('after_filing')) : ''}
      ${line('فواتير مبيعات ناقصة عنوان لشيت ساب', withoutAddress, withoutAddress ? 'wait' : 'ok', () => work.openTab('vat10'))}
      ${pendingRequests ? line('طلبات إلغاء أو رفض معلقة على البوابة', pendingRequests, 'wait', ledger('pending_request')) : ''}
      ${line('فواتير خلال مهلة الـ 72 ساعة (للإلغاء المباشر)', cancellable, 'ready')}
      ${line('ملغاة أو مرفوضة (مُستبعدة من الإقرار)', cancelled, 'muted', ledger('cancelled_rejected'))}
    </div>
  </section>`;
}
