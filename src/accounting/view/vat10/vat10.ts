import { keyed } from 'lit-html/directives/keyed.js';
import { monthsOfPeriod } from '../../../core-taxation/position/periods';
import { typedFigure } from '../../../shared/typed-figure';
import { banner } from '../../../shared/view/banner';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { filingId, filingOf } from '../../../tax-engine/filings/filing-records';
import type { UploadSheets } from '../../figures/upload-sheets';
import { coverageOf } from '../../period/coverage';
import { vatPeriodOf } from '../../period/periods';
import type { AnswerOf } from '../../thread/questions';
import { vatReturnsIn } from '../../vat-returns';
import { openComposer } from '../composer/composer';
import { intro } from '../parts/intro';
import { withKeys } from '../parts/keys';
import { openTax } from '../parts/open-tax';
import { skeleton } from '../parts/skeleton';
import { type CreateTab, WAITING, type Work } from '../work';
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
    const months = monthsOfPeriod(period);
    const coverage = coverageOf('vat10', period, work.books);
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
      ${otherRhythm(work, period)}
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
    const period = vatPeriodOf(work.periods, work.books.records);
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

/** What is on show may be no return of its own: that of a month in a company that declares the quarter, or the reverse. */
function otherRhythm(work: Work, period: string): TemplateResult | typeof nothing {
  const { records } = work.books;
  const returns = [...new Set(monthsOfPeriod(period).map(vatReturnsIn(records)))];
  const isAsked = filingOf(records.filings, filingId('vat10', period)).source !== undefined;
  if (returns.includes(period) || isAsked) return nothing;
  const isFiled = (key: string) => filingOf(records.filings, filingId('vat10', key)).filed === true;
  const next = returns.find((key) => !isFiled(key)) ?? returns[0]!;
  return banner({
    tone: 'wait',
    text: period.includes('Q')
      ? 'ضريبة الربع ده بتتقدم شهر بشهر، والأرقام هنا للربع كله.'
      : 'ضريبة الشهر ده بتتقدم في إقرار الربع كله، والأرقام هنا للشهر وحده.',
    actions: html`<button type="button" class="primary" @click=${() => work.choosePeriod(filingId('vat10', next))}>فتح إقرار ${withKeys(next)}</button>`,
  });
}

/** Null for the credit that is carried in by itself: nothing was typed, or nothing clear. */
function creditOf(typed: string | null): number | null {
  const credit = typed?.trim() === '' ? 0 : typedFigure(typed ?? '');
  return credit >= 0 ? credit : null;
}
