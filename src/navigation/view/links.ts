import { DEMO_PAGE, HOW_TO_PAGE } from '../../shared/own-pages';
import { LINKS } from '../../shared/settings';
import { html, type TemplateResult } from '../../shared/view/render';

export function demoLink(text = 'جرّب بعينة بدون ربط', id?: string): TemplateResult {
  return id ? html`<a id=${id} href=${DEMO_PAGE}>${text}</a>` : html`<a href=${DEMO_PAGE}>${text}</a>`;
}

export function howToLink(text = 'كيف يعمل كورفالين ←'): TemplateResult {
  return html`<a href=${HOW_TO_PAGE}>${text}</a>`;
}

export function privacyLink(): TemplateResult {
  return outsideLink(LINKS.privacy, 'سياسة الخصوصية ←');
}

export function outsideLink(address: string, text: string): TemplateResult {
  return html`<a href=${address} target="_blank" rel="noopener noreferrer">${text}</a>`;
}
