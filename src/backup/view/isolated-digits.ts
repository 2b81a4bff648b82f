import { html, type TemplateResult } from '../../shared/view/render';

/** A reason with each date, hour and file ending in it kept from turning round. */
export function isolatedDigits(text: string): TemplateResult {
  const parts = text.split(/(\d{4}-\d\d-\d\d|\d\d:\d\d|\.qvnbackup)/);
  return html`${parts.map((part, index) => (index % 2 ? html`<bdi dir="ltr">${part}</bdi>` : part))}`;
}
