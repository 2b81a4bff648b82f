import { pill } from '../../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import type { MappingRow } from '../../upload/mapping-view';

/** Takes every line as taxed with 14 percent, for files without a column of it. */
interface UsualVat {
  isOn: boolean;
  set(isOn: boolean): void;
}

/** One field with the choice of its column. */
export function mappingRow(
  { field, label, required, header, sample, done, need, note, reading }: MappingRow,
  headers: readonly string[],
  choose: (header: string) => void,
  vat: UsualVat,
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
        ${headers.map((name) => html`<option value=${name} .selected=${name === header}>${name}</option>`)}
      </select>
    </td>
    <td>
      ${field === 'vat' ? usualVat(vat) : sample ? html`<bdi class="upload-sample">${sample}</bdi>` : html`<small>${note}</small>`}
      ${reading ? html`<small class="upload-reading">${reading}</small>` : nothing}
    </td>
    <td>${state}</td>
  </tr>`;
}

function usualVat({ isOn, set }: UsualVat): TemplateResult {
  return html`<label class="tick">
    <input
      type="checkbox"
      id="cx-map-vat14"
      .checked=${isOn}
      @change=${(event: Event) => set((event.target as HTMLInputElement).checked)}
    />مش موجودة في الملف، احسبها 14% من السعر
  </label>`;
}
