import { pill } from '../../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import type { MappingRow } from '../../upload/mapping-view';
import { NOT_IN_FILE } from '../../upload/messages';

/** One field with the choice of its column and, beside its first value, what else there is to say of it. */
export function mappingRow(
  { field, label, required, mayLack, header, sample, done, need, note, reading }: MappingRow,
  headers: readonly string[],
  choose: (header: string) => void,
  choice: TemplateResult | null,
): TemplateResult {
  const state = done
    ? pill('متطابق ✓', 'ok')
    : need
      ? pill('اختار عمود', 'wait')
      : html`<small>اختياري</small>`;
  return html`<tr data-field=${field} data-tone=${need ? 'wait' : nothing}>
    <th scope="row">${label}${required ? html`<span aria-hidden="true"> *</span>` : nothing}</th>
    <td>
      <select
        aria-label="العمود المقابل لـ ${label}"
        @change=${(event: Event) => choose((event.target as HTMLSelectElement).value)}
      >
        <option value="" .selected=${!header}>${required ? 'اختار عمود من ملفك' : 'مش موجود في الملف'}</option>
        ${mayLack ? html`<option value=${NOT_IN_FILE} .selected=${header === NOT_IN_FILE}>مش موجود في الملف</option>` : nothing}
        ${headers.map((name) => html`<option value=${name} .selected=${name === header}>${name}</option>`)}
      </select>
    </td>
    <td>
      ${field === 'vat' ? nothing : sample ? html`<bdi class="upload-sample">${sample}</bdi>` : html`<small>${note}</small>`}
      ${choice ?? nothing}
      ${reading ? html`<small class="upload-reading">${reading}</small>` : nothing}
    </td>
    <td>${state}</td>
  </tr>`;
}

/** Takes every line as taxed with 14 percent, for files without a column of it. */
export function usualVat(isOn: boolean, set: (isOn: boolean) => void): TemplateResult {
  return html`<label class="tick">
    <input
      type="checkbox"
      id="cx-map-vat14"
      .checked=${isOn}
      @change=${(event: Event) => set((event.target as HTMLInputElement).checked)}
    />مش موجودة في الملف، احسبها 14% من السعر
  </label>`;
}

const PRICE_TAX = [
  ['', 'زي ما في الملف'],
  ['without', 'مش محسوبة فيه'],
  ['with', 'محسوبة فيه'],
] as const;
export type PriceTax = (typeof PRICE_TAX)[number][0];

export function priceTaxChoice(chosen: PriceTax, choose: (priceTax: PriceTax) => void): TemplateResult {
  return html`<label class="upload-price-tax">
    الضريبة في السعر
    <select
      id="cx-map-price-tax"
      @change=${(event: Event) => choose((event.target as HTMLSelectElement).value as PriceTax)}
    >
      ${PRICE_TAX.map(([value, text]) => html`<option value=${value} .selected=${value === chosen}>${text}</option>`)}
    </select>
  </label>`;
}
