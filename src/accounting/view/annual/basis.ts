import { type Choice, choicesOf } from '../../../shared/choice';
import { html, type TemplateResult } from '../../../shared/view/render';
import { selectField } from '../../../shared/view/typed-field';
import { yearChoices } from '../../period/choices';
import { changeSettings, type SettingsChange } from '../settings/change-settings';
import type { Work } from '../work';
import { calibrationNote } from './calibration-note';
import { figureSetting } from './figure-setting';

const ENTITIES = choicesOf([
  ['corp_106', 'نموذج 106 — شركة أموال/أشخاص (حسابات منتظمة 22.5%)'],
  ['corp_102', 'نموذج 102 — شركة غير مؤيدة بحسابات (22.5%)'],
  ['natural_105', 'نموذج 105 — شخص طبيعي/مهني (حسابات منتظمة)'],
  ['natural_101', 'نموذج 101 — شخص طبيعي/مهني (غير مؤيد بحسابات)'],
]);

const METHODS = choicesOf([
  ['gross_margin_307', 'نسبة مجمل ربح تقديرية (جدول 5A بند 307)'],
  ['prof_10pct_510', 'مهن حرة وغير تجارية (خصم 10% بند 510)'],
  ['books', 'صافي الربح الفعلي (مبيعات − مشتريات ومصروفات)'],
]);

/** What the year's tax rests on besides the books: the company's form, how its profit is found, earlier losses. */
export function basis(work: Work) {
  const prefs = () => work.books.records.prefs;
  let latest: Promise<unknown> = Promise.resolve();
  const change = (changes: SettingsChange, isKept: boolean) => {
    const stored = changeSettings(work, changes, { isKept });
    latest = stored;
    return stored;
  };
  const carriedLoss = figureSetting(work, {
    id: 'acc-annual-prior-loss',
    label: () => `خسائر ضريبية مرحّلة إلى سنة ${work.periods.annualYear} (مادة 29 — حتى 5 سنوات):`,
    shown: () => prefs().carriedLosses[work.periods.annualYear] ?? 0,
    store(loss) {
      const year = work.periods.annualYear;
      return change(({ carriedLosses }) => ({ carriedLosses: { ...carriedLosses, [year]: loss } }), false);
    },
  });
  const grossRate = figureSetting(work, {
    id: 'acc-annual-gross-rate',
    label: () => 'نسبة مجمل الربح (%):',
    shown: () => prefs().grossProfitRatePct,
    store: (rate) => change({ grossProfitRatePct: Math.min(Math.max(rate || 25, 1), 100) }, true),
  });

  const paint = (): TemplateResult => {
    const { entityType, profitMethod } = prefs();
    const isForm101 = entityType === 'natural_101';
    // The core-taxation portal may have named another method, which counts as the books.
    const method = METHODS.some(({ value }) => value === profitMethod) ? profitMethod : 'books';
    return html`<section class="card acc-basis" aria-label="أساس حساب الإقرار">
      ${selectField('acc-annual-year', 'السنة المالية', yearsOf(work), work.periods.annualYear, (year) => work.choosePeriod(`annyear:${year}`))}
      ${selectField('acc-entity-type', 'النموذج والكيان', ENTITIES, entityType, (chosen) => change({ entityType: chosen }, true))}
      <div id="acc-annual-method-wrap" ?hidden=${!isForm101}>${selectField('acc-annual-profit-method', 'طريقة المحاسبة في نموذج 101:', METHODS, method, (chosen) => change({ profitMethod: chosen }, true))}</div>
      <div id="acc-annual-rate-wrap" ?hidden=${!isForm101 || method !== 'gross_margin_307'}>${grossRate()}</div>
      ${carriedLoss()}${calibrationNote(work)}
    </section>`;
  };
  return {
    paint,
    /** A figure is taken when its field is left, which may be by the press that asks for a file. */
    stored: () => latest,
  };
}

function yearsOf(work: Work): Choice[] {
  const { outline, records } = work.books;
  const years = new Set([...yearChoices(outline, records.sapSnapshot), work.periods.annualYear]);
  return choicesOf([...years].map((year) => [year, year]));
}
