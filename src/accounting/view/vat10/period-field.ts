import { html, type TemplateResult } from '../../../shared/view/render';
import { quarterField } from '../parts/quarter-field';
import type { Work } from '../work';

const FIRST_MONTH = '2000';

/** The return's month, or its quarter; the other tabs then show it, too. */
export function periodField(work: Work, isQuarterly: boolean): TemplateResult {
  const { vatMonth, vatQuarter } = work.periods;
  if (isQuarterly)
    return quarterField(work, {
      id: 'acc-vat-quarter',
      label: 'ربع قانون 6',
      unit: 'vatq',
      chosen: vatQuarter,
    });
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
}
