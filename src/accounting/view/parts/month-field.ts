import { html, type TemplateResult } from '../../../shared/view/render';
import { announce, NOT_STORED } from '../../../shared/view/status-line';
import { EARLIEST_MONTH } from './entry-fields';
import './month-field.css';

interface MonthField {
  label: string;
  value: string;
  min?: string;
  max?: string;
  /** False when it could not be stored. */
  store(month: string): Promise<boolean>;
}

/** Within a row. Stored when it is left: while it is typed, it names other months or none. */
export function monthField({ label, value, min, max, store }: MonthField): TemplateResult {
  const take = async ({ currentTarget }: Event) => {
    const control = currentTarget as HTMLInputElement;
    const typed = control.value;
    if (!control.validity.valid) {
      control.value = value;
      announce(`${label}: الشهر مش مظبوط مع باقي شهوره، وما اتغيّرش.`, 'bad');
      return;
    }
    if (typed !== value && !(await store(typed))) announce(NOT_STORED, 'bad');
  };
  return html`<input
    type="month"
    class="acc-month"
    min=${min || EARLIEST_MONTH}
    max=${max || '2099-12'}
    aria-label=${label}
    .value=${value}
    @blur=${take}
  />`;
}
