import { html, nothing, type TemplateResult } from './render';

interface CardHead {
  title: unknown;
  /** Stands beside the title: a pill, mostly. */
  state?: TemplateResult;
  note?: unknown;
  actions?: TemplateResult;
}

/** The head of a region that carries the class `card`; its content follows in a `card-body`. */
export function cardHead({ title, state, note, actions }: CardHead): TemplateResult {
  return html`<header class="card-head">
    <div class="card-title">
      <h2>${title}${state ?? nothing}</h2>
      ${note ? html`<p>${note}</p>` : nothing}
    </div>
    ${actions ? html`<div class="row">${actions}</div>` : nothing}
  </header>`;
}
