import { html } from '../../../shared/view/render';
import { countedTwice } from '../parts/counted-twice';
import { exportButton } from '../parts/export-button';
import { intro } from '../parts/intro';
import { openTax } from '../parts/open-tax';
import type { CreateTab } from '../work';
import { basis } from './basis';
import { entityQuestion } from './entity-question';
import { filedCard } from './filed-card';
import { filedYears } from './filed-years';
import { form101 } from './form101';
import { lossQuestion } from './loss-question';
import { regimes } from './regimes';
import { returnsOfYear } from './returns-of-year';
import { statement } from './statement';
import { yearsCard } from './years-card';
import './annual.css';

/** A year's income tax: what it costs under either regime, and what that rests on. */
export const annual: CreateTab = (work) => {
  const settings = basis(work);
  const twice = countedTwice(work);
  const file = (question: 'annualPackage' | 'annualSummaryFile') => async () => {
    await settings.stored();
    return work.books.ask(question, work.periods.annualYear);
  };
  const head = () =>
    intro(
      'الإقرار الضريبي السنوي (106 / 102 / 105 / 101) ومقارن قانون 6 لسنة 2025',
      'قائمة الدخل + الإهلاك الضريبي (مادة 25) + ترحيل الخسائر (مادة 29) + خصم T4 مبيعات + مقارنة فورية مع النظام المبسط (0.4%–1.5%)',
      html`${exportButton({
        ...{ id: 'acc-annual-export', text: 'تصدير CSV' },
        file: file('annualSummaryFile'),
      })}${exportButton({
        ...{ id: 'acc-annual-pkg-xlsx', text: 'حزمة الإقرار السنوي', kind: '.xlsx', look: 'primary' },
        file: file('annualPackage'),
      })}`,
    );
  return () =>
    work.paintWith(
      'annualReturn',
      work.periods.annualYear,
      (figures) => html`${head()}${openTax({
        open: figures.openTax,
        effect: 'محسوبة هنا بإجماليها شاملاً الضريبة.',
        from: `${figures.year}-01`,
        to: `${figures.year}-12`,
      })}${entityQuestion(work)}${lossQuestion(work)}
        ${twice({ of: figures.year, assets: figures.assets, payments: figures.invoiced })}
        <div class="acc-annual">
          <div id="acc-annual-body">${filedCard(figures)}${regimes(figures)}${statement(figures)}${form101(figures)}</div>
          ${settings.paint()}
        </div>
        ${returnsOfYear(work, figures.returns)}${filedYears(work, figures)}${yearsCard(work, figures.years)}`,
    );
};
