import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import './rows.css';

interface Row {
  title: unknown;
  note?: unknown;
  /** A pill beside the title. */
  state?: unknown;
  /** Makes the whole row a button. */
  open?: () => unknown;
}

/** Something with its state, its note running under both. */
export function row({ title, note, state, open }: Row): TemplateResult {
  const content = html`<span><strong>${title}</strong>${note ? html`<small>${note}</small>` : nothing}</span>${state ?? nothing}`;
  return open
    ? html`<button type="button" class="acc-row is-clickable" @click=${open}>${content}</button>`
    : html`<div class="acc-row">${content}</div>`;
}

interface Item extends Omit<Row, 'open' | 'state'> {
  amount?: unknown;
  button?: unknown;
  isCurrent?: boolean;
}

/** Something with an amount or a button of its own; these stand under those of the row above. */
export function item({ title, note, amount, button, isCurrent }: Item): TemplateResult {
  return html`<div class="acc-row acc-item" aria-current=${isCurrent ? 'true' : nothing}>
    <span><strong>${title}</strong>${note ? html`<small>${note}</small>` : nothing}</span>
    ${amount === undefined ? nothing : html`<span class="pill">${amount}</span>`}${button ?? nothing}
  </div>`;
}
