import { live } from 'lit-html/directives/live.js';
import { html, type TemplateResult } from '../../../shared/view/render';
import { quarterChoices, yearChoices } from '../../period/choices';
import { quarterLabel } from '../../period/selector';
import type { Work } from '../work';

const FIRST_MONTH = '2000';

/** The return's month, or its quarter; the other tabs then show it, too. */
export function periodField(work: Work, isQuarterly: boolean): TemplateResult {
  const { outline, records } = work.books;
  const { vatMonth, vatQuarter } = work.periods;
  if (!isQuarterly)
    return html`<input
      type="month"
      id="acc-vat-month"
      aria-label="شهر الإقرار"
      .value=${vatMonth}
      @change=${({ currentTarget }: Event) => {
        const { value } = currentTarget as HTMLInputElement;
        // While a year is typed, each of its digits comes as a month of the first centuries.
        if (value > FIRST_MONTH) work.choosePeriod(`vatm:${value}`);
      }}
    />`;
  const quarters = new Set([...quarterChoices(yearChoices(outline, records.sapSnapshot)), vatQuarter]);
  return html`<select
    id="acc-vat-quarter"
    aria-label="ربع قانون 6"
    @change=${({ currentTarget }: Event) => work.choosePeriod(`vatq:${(currentTarget as HTMLSelectElement).value}`)}
  >${[...quarters].map((key) => html`<option value=${key} .selected=${live(key === vatQuarter)}>${quarterLabel(key)}</option>`)}</select>`;
}
