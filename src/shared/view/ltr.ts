import { html, type TemplateResult } from './render';

/** Numbers, dates, codes and Latin words within an Arabic sentence. */
export function ltr(text: unknown): TemplateResult {
  return html`<bdi dir="ltr">${text}</bdi>`;
}
