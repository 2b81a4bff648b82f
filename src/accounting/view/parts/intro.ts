import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import './intro.css';

/** What a tab is, and its tools. They stand on the ground: the large title is the frame's. */
export function intro(title: string, text: string, tools?: unknown): TemplateResult {
  return html`<header class="acc-intro">
    <div><h3>${title}</h3><p>${text}</p></div>
    ${tools ? html`<div class="row">${tools}</div>` : nothing}
  </header>`;
}
