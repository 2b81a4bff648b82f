import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import './figures.css';

interface Figure {
  label: unknown;
  value: unknown;
  note?: unknown;
  /** `is-pos`, `is-neg`, or `is-best` of two that are compared. */
  state?: string;
}

/** What a tab says first: a few figures in one card. */
export function figures(id: string, list: readonly Figure[]): TemplateResult {
  return html`<dl class="card acc-figures" id=${id} style="--count: ${list.length}">
    ${list.map(
      ({ label, value, note, state = '' }) => html`<div class=${state === 'is-best' ? state : nothing}>
        <dt>${label}</dt>
        <dd class="acc-kpi-val ${state}">${value}</dd>
        ${note ? html`<dd>${note}</dd>` : nothing}
      </div>`,
    )}
  </dl>`;
}
