/*
 * Asks the portal whether a month's documents are complete, and draws four chips and a line of
 * text. The closure remembers whether a question is open and what the last one said, and repaints
 * before and after the wait. The chips take their marks from the record in the workspace, not from
 * the reply, which supplies only the text.
 */
import type { MonthCheckReply } from '../../../archive/messages';
import { KEY_MONTH_COMPLETENESS } from '../../../archive/records';
import { faultText } from '../../../shared/not-on-phone';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { send } from '../../../shared/view/send';
import { vatPeriodOf } from '../../period/periods';
import type { AnswerOf } from '../../thread/questions';
import { withKeys } from '../parts/keys';
import type { Work } from '../work';
import { openCompanyOfLogin, workspace } from '../workspace';

/**
 * Also serves as a marker: the note takes the bad tone only when its text is exactly this one.
 */
const FAILED = 'تعذر إتمام فحص البوابة — تأكد من تسجيل الدخول في بوابة الفاتورة الإلكترونية.';

/** Whether the portal's documents of the month are all here: the button that asks it, and what it said. */
export function monthCheck(work: Work) {
  const { rin } = work.books.company;
  let isAsking = false;
  // The month is kept with the text, so the message disappears when another month is chosen.
  let outcome = { month: '', text: '' };

  async function ask(): Promise<void> {
    // Fixed before the wait, because the owner may choose another month meanwhile and the answer
    // belongs to the one asked about.
    const monthKey = work.periods.vatMonth;
    isAsking = true;
    outcome = { month: '', text: '' };
    work.repaint();
    const answer = await send('portal-month-completeness', { monthKey, taxRin: rin });
    isAsking = false;
    outcome = { month: monthKey, text: answer?.ok ? resultOf(answer) : faultText(answer, FAILED) };
    work.repaint();
    if (answer?.ok) await openCompanyOfLogin(answer.taxRin, rin);
  }

  /** A quarter has no marks of its own: its owner would see nothing of the month that was checked. */
  function resultOf({ monthKey, complete }: MonthCheckReply): string {
    if (!vatPeriodOf(work.periods, work.books.records).includes('Q')) return '';
    return `فحص شهر ${monthKey}: ${complete ? 'مكتمل ✓' : 'ناقص، اسحب الشهر من البوابة ثم أعد الفحص.'}`;
  }

  return (period: string, { sales, purchases }: AnswerOf<'vatReturn'>): TemplateResult => {
    const stored = workspace.common[KEY_MONTH_COMPLETENESS];
    // The stored record holds one month of one company, so both must match before its gates count.
    const gates = stored?.monthKey === period && stored.taxRin === rin ? stored.gates : null;
    const said = outcome.month === work.periods.vatMonth ? outcome.text : '';
    /** Without the portal's answer, documents that are here speak for themselves. */
    const counted = (passed: boolean | undefined, count: number) => (gates ? passed : count > 0 || undefined);
    // Undefined means not checked yet, which must not read as incomplete.
    const answered = (passed: boolean | undefined, yes: string) =>
      passed === undefined ? 'اضغط للفحص' : passed ? yes : 'ناقص';
    return html`<button type="button" id="acc-vat-check-gates" ?disabled=${isAsking} @click=${ask}>${
      isAsking ? 'جاري فحص الشهر…' : 'فحص اكتمال الشهر (4 فحوصات)'
    }</button>
    <div id="acc-vat-gates" class="acc-gates">
      ${gate('acc-gate-sent', counted(gates?.sent, sales), gates?.sent, `مستندات المبيعات: ${sales}`)}
      ${gate('acc-gate-recv', counted(gates?.received, purchases), gates?.received, `مستندات المشتريات: ${purchases}`)}
      ${gate('acc-gate-sub', gates?.submissionDate, gates?.submissionDate, `تاريخ التقديم: ${answered(gates?.submissionDate, 'مطابق')}`)}
      ${gate('acc-gate-cairo', gates?.cairoWindow, gates?.cairoWindow, `أحدث المستندات: ${answered(gates?.cairoWindow, 'مكتمل')}`)}
    </div>
    <p class="note acc-intro-line" role="status" data-tone=${said === FAILED ? 'bad' : nothing}>${withKeys(said)}</p>`;
  };
}

/** The mark stands only for what the portal has confirmed. */
function gate(id: string, result: boolean | undefined, isConfirmed: boolean | undefined, text: string) {
  // Three states: unknown, passed and lacking. With 12 sales and no stored gates, the sales chip
  // gets the ok tone and a pass of 1, but no tick. With 0 sales the result is undefined, so the
  // chip is muted and has no data-pass attribute.
  const tone = result === undefined ? 'muted' : result ? 'ok' : 'wait';
  const pass = result === undefined ? nothing : Number(result);
  return html`<span id=${id} class="acc-gate-chip" data-pass=${pass} data-tone=${tone}>${isConfirmed ? '✓ ' : ''}${text}</span>`;
}
