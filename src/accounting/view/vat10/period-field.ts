import { noChange } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { html, type TemplateResult } from '../../../shared/view/render';
import { quarterField } from '../parts/quarter-field';
import type { Work } from '../work';

const FIRST_MONTH = '2000';
const MONTH_ID = 'acc-vat-month';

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
  // The figures of an earlier choice may come while the owner types: they leave the field as it stands.
  const isInHand = document.activeElement?.id === MONTH_ID;
  // They may still be on their way when he comes: typing the month that stood there before them would change nothing.
  const showChosen = ({ currentTarget }: Event) => {
    (currentTarget as HTMLInputElement).value = work.periods.vatMonth;
  };
  return html`<input
    type="month"
    id=${MONTH_ID}
    aria-label="شهر الإقرار"
    .value=${isInHand ? noChange : live(vatMonth)}
    @focus=${showChosen}
    @blur=${showChosen}
    @change=${({ currentTarget }: Event) => {
      const { value } = currentTarget as HTMLInputElement;
      // While a year is typed, each of its digits comes as a month of the first centuries.
      if (value > FIRST_MONTH) work.choosePeriod(`vatm:${value}`);
    }}
  />`;
}
