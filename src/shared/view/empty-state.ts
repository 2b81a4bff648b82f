import { type IconName, icon } from './icon';
import { html, nothing, type TemplateResult } from './render';

interface EmptyState {
  icon: IconName;
  title: unknown;
  text?: unknown;
  actions?: TemplateResult;
}

/** Says why there is nothing here and what would bring something. */
export function emptyState({ icon: name, title, text, actions }: EmptyState): TemplateResult {
  return html`<div class="empty-state">
    ${icon(name)}
    <h2>${title}</h2>
    ${text ? html`<p>${text}</p>` : nothing}
    ${actions ? html`<div class="row">${actions}</div>` : nothing}
  </div>`;
}
