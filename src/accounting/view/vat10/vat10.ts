import { keyed } from 'lit-html/directives/keyed.js';
import { typedFigure } from '../../../shared/typed-figure';
import { banner } from '../../../shared/view/banner';
import { html, type TemplateResult } from '../../../shared/view/render';
import type { UploadSheets } from '../../figures/upload-sheets';
import { coverageOf, isReadWhole } from '../../period/coverage';
import { monthsOfReturn, vatPeriodOf } from '../../period/periods';
import type { AnswerOf } from '../../thread/questions';
import { openComposer } from '../composer/composer';
import { intro } from '../parts/intro';
import { withKeys } from '../parts/keys';
import { openTax } from '../parts/open-tax';
import { skeleton } from '../parts/skeleton';
import { startPortalSync } from '../sync/portal-sync';
import { type CreateTab, WAITING } from '../work';
import { monthCheck } from './month-check';
import { periodField } from './period-field';
import { returnCard } from './return-card';
import { sheetAudit } from './sheet-audit';
import { sheetFiles } from './sheet-files';
import { sheetRows } from './sheet-rows';
import './vat10.css';

/** The sheets of a busy month take longer than the return's figures, which then show without them. */
const PATIENCE_MS = 50;

/** The VAT return of a month or quarter, and the sheets that the core-taxation portal takes for it. */
export const vat10: CreateTab = (work) => {
  /** A credit that the owner typed holds for its period, as long as that is on show. */
  let typed: { period: string; text: string | null } = { period: '', text: null };
  let latest: { period: string; sheets: UploadSheets | null } = { period: '', sheets: null };
  let waitingFor = '';
  const check = monthCheck(work);
  const files = sheetFiles(work);
  const rows = sheetRows(work);

  function waitForSheets(period: string): void {
    if (waitingFor === period) return;
    waitingFor = period;
    setTimeout(() => {
      if (waitingFor !== period) return;
      latest = { period, sheets: null };
      work.repaint();
    }, PATIENCE_MS);
  }

  function page(period: string, vat: AnswerOf<'vatReturn'>, sheets: UploadSheets | null): TemplateResult {
    const isQuarterly = period.includes('Q');
    const months = monthsOfReturn(period);
    const coverage = coverageOf(period, work.books);
    const audit = sheets && sheetAudit(sheets, coverage === 'whole', rows.goTo);
    const isRefused = Boolean(sheets?.errors.length);
    const card = returnCard(work, {
      ...{ period, isQuarterly, vat, typed: typed.text, credit: () => creditOf(typed.text) },
      type(text) {
        typed = { period, text };
      },
    });
    return html`
      ${intro(
        'إقرار القيمة المضافة (نموذج 10) وشيتا الرفع الرسميان لبوابة ساب (24 عموداً)',
        'حساب فوري مع ترحيل الرصيد الدائن + فحص اكتمال الشهر + شيت المبيعات وشيت المشتريات الرسميين لساب بجميع قواعد تفادي أخطاء الرفع',
        html`${periodField(work, isQuarterly)}
          <button type="button" id="acc-vat-add-manual-btn" @click=${() => openComposer(work, { direction: 'purchase' })}>+ فاتورة / إفراج جمركي</button>
          ${check(period, vat)}`,
      )}
      ${coverage === 'partial' && !isReadWhole(period, work.books) ? unread(period) : ''}
      ${openTax({
        open: vat.openTax,
        effect: 'أرقام الإقرار لا تشمل ضريبتها، وليست في ملفي الرفع.',
        from: months[0]!,
        to: months.at(-1)!,
      })}
      ${isRefused ? audit : ''}
      <div class="acc-columns acc-halves">
        <div>${keyed(period, card)}</div>
        <div>${sheets ? files.card(period, sheets, coverage) : skeleton()}${isRefused ? '' : audit}</div>
      </div>
      ${sheets ? rows.card(period, sheets) : skeleton()}`;
  }

  return () => {
    const period = vatPeriodOf(work.periods, work.books.records.prefs);
    if (typed.period !== period) typed = { period, text: null };
    return work.paintWith('vatReturn', { period, credit: creditOf(typed.text) }, (vat) => {
      const whole = work.paintWith('uploadSheets', files.choice(period), (sheets) => {
        latest = { period, sheets };
        waitingFor = '';
        return page(period, vat, sheets);
      });
      if (whole !== WAITING) return whole;
      // After a correction the sheets as they were stay until the new ones are there.
      if (latest.period === period) return page(period, vat, latest.sheets);
      waitForSheets(period);
      return WAITING;
    });
  };
};

/** Figures over documents that were never fetched look like a return of nothing. */
function unread(period: string): TemplateResult {
  const months = monthsOfReturn(period);
  return html`<div id="acc-vat-unread">${banner({
    tone: 'wait',
    text: html`مستندات ${withKeys(period)} لم تُسحب كاملة من البوابة بعد نهاية الفترة، فقد تكون الأرقام هنا ناقصة.`,
    actions: html`<button type="button" class="primary" @click=${() => startPortalSync(months[0]!, months.at(-1)!)}>سحب هذه الفترة من البوابة ↻</button>`,
  })}</div>`;
}

/** Null for the credit that is carried in by itself: nothing was typed, or nothing clear. */
function creditOf(typed: string | null): number | null {
  const credit = typed?.trim() === '' ? 0 : typedFigure(typed ?? '');
  return credit >= 0 ? credit : null;
}
