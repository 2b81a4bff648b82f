/*
 * Runs the draft for one period and shows how it went. A press marks the section as running, and
 * fill passes through its checks, asks the books for the rows and sends them off. What it learns
 * is kept in a map by period, which outcome reads on the next repaint. The map and the running
 * flag live in the closure of draftSection, so the function it returns must be kept between
 * repaints; a new call starts with no news.
 */
import { doubtsIn } from '../../accounting/period/coverage';
import type { Work } from '../../accounting/view/work';
import { sessionArea, storageGet } from '../../shared/storage';
import { keepFocus } from '../../shared/view/keep-focus';
import { pill } from '../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { send } from '../../shared/view/send';
import { announce, UNEXPECTED_ERROR } from '../../shared/view/status-line';
import { type DraftNews, draftNews } from '../filler/draft-news';
import { formatPeriodLabelAr, monthsOfPeriod } from '../position/periods';
import { type DraftStep, KEY_SAP_DRAFT_STEP } from '../records';
import { openPortal } from './open-portal';
import { ensureSapOriginPermission } from './start-sync';

/**
 * The empty tone marks progress: neither a success nor a failure, so no colour is set on the text.
 */
type News = Omit<DraftNews, 'tone'> & { tone: DraftNews['tone'] | '' };

/** Has the VAT return filled in at the portal as a draft, which the owner reads there and submits himself. */
export function draftSection(work: Work): (period: string) => TemplateResult {
  const news = new Map<string, News>();
  let isRunning = false;

  async function fill(period: string): Promise<void> {
    // Stores the text for this period and repaints at once. The tone defaults to bad because
    // nearly every use is a refusal that ends fill.
    const say = (text: string, tone: News['tone'] = 'bad') => {
      news.set(period, { text, tone, notes: [] });
      work.repaint();
    };
    // Comes before the rows are asked for, so a doubtful document stops the run while nothing has
    // left the books.
    const doubts = doubtsIn(monthsOfPeriod(period), work.books.outline);
    if (doubts)
      return say(
        `مستندات كتبتها بنفسك وشبهها على البوابة: ${doubts}. حدّد أولاً في دفتر الفواتير إن كانت هي نفسها، حتى لا تدخل المسودة مرتين.`,
      );
    const sent = await work.books.ask('vatDraft', { period });
    const { salesRows, purchaseRows, withOpenTax } = sent;
    // With no rows on either side there is nothing to fill in. Documents listed in withOpenTax
    // mean that tax details are still awaited, which is told apart from a period without valid
    // invoices.
    if (salesRows.length + purchaseRows.length === 0)
      return say(
        withOpenTax.length
          ? 'لم تصل تفاصيل ضريبة مستندات هذه الفترة من بوابة الفاتورة الإلكترونية بعد.'
          : 'لا توجد فواتير صالحة في هذه الفترة.',
      );
    say('جاري طلب إذن بوابة ساب وبدء تعبئة المسودة في تبويبة خلفية…', '');
    if (!(await ensureSapOriginPermission()))
      return say('تم إلغاء إذن الوصول لبوابة ساب — لم يتم إرسال أي بيانات.');
    const taxRin = work.books.company.rin;
    const rows = { salesRows, purchaseRows };
    const reply = await send('sap-draft-execute', { ...rows, monthKey: period, taxRin, draftOnly: true });
    // The step is looked up only when no reply came. There is no repaint here, since press
    // repaints once fill is done.
    news.set(period, draftNews(reply, sent, reply ? undefined : await stepReached()));
  }

  const press = (period: string) => async (event: Event) => {
    // Read before the first await, because the browser clears currentTarget when the event has
    // been dispatched.
    const button = event.currentTarget as HTMLElement;
    // One flag serves all periods, so the button stays disabled for the others too while one runs.
    isRunning = true;
    work.repaint();
    // The catch turns a rejection into an announcement, so the lines below still run and the
    // button is enabled again.
    await fill(period).catch(() => announce(UNEXPECTED_ERROR, 'bad'));
    isRunning = false;
    work.repaint();
    keepFocus(button);
  };

  return (period) => html`<details>
    <summary>أتمتة تعبئة مسودة ساب المباشرة</summary>
    <div class="acc-draft">
      <span id="acc-sap-perm-pill">${pill('بإذن عند الطلب', 'muted')}</span>
      <p class="note">⚠ حفظ مسودة فقط — تعمل في تبويبة خلفية بدون سحب التركيز ولا تضغط «تقديم» النهائي أبداً.</p>
      <p class="note">لا نغيّر الإقرار المفتوح على ساب: راجع هناك أنه لشركتك ولفترة ${formatPeriodLabelAr(period, period.includes('Q') ? 'quarterly' : 'monthly')}.</p>
      <button type="button" id="acc-sap-run-draft" ?disabled=${isRunning} @click=${press(period)}>تعبئة مسودة نموذج 10 وحفظها تلقائياً</button>
      ${outcome(news.get(period), isRunning)}
    </div>
  </details>`;
}

function outcome(news: News | undefined, isRunning: boolean): TemplateResult {
  // A period without news still renders the empty status element, so later text appears inside an
  // existing live region.
  const { text = '', tone = '', notes = [] } = news ?? {};
  return html`<div id="acc-sap-status" data-tone=${tone} role="status">
      ${text ? html`<p class="note" data-tone=${tone || nothing}>${text}</p>` : nothing}
      ${notes.length > 0 ? html`<ul>${notes.map((note) => html`<li>${note}</li>`)}</ul>` : nothing}
    </div>
    ${
      // What came back from the portal can be looked at there.
      !isRunning && (tone === 'ok' || notes.length > 0)
        ? html`<button type="button" id="acc-sap-open-draft" @click=${() => openPortal('sap')}>فتح ساب لمراجعة المسودة</button>`
        : nothing
    }`;
}

/** A worker that was cut off gives no answer, but the browser still knows how far it had come. */
async function stepReached(): Promise<DraftStep | undefined> {
  const session = sessionArea();
  return session ? (await storageGet(session, [KEY_SAP_DRAFT_STEP]))[KEY_SAP_DRAFT_STEP] : undefined;
}
