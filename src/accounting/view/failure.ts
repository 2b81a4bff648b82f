import { emptyState } from '../../shared/view/empty-state';
import { html, type TemplateResult } from '../../shared/view/render';
import { reloadBooks } from './workspace';

/** In the place of what could not be read or worked out. */
export function failure(title: string, text: string): TemplateResult {
  return html`<section class="card">${emptyState({
    icon: 'alert',
    title,
    text,
    actions: html`<button type="button" class="primary" @click=${() => reloadBooks()}>إعادة المحاولة</button>`,
  })}</section>`;
}
