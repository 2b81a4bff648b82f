/*
 * Renders label and value pairs as one definition list, in the order given, with each pair in its
 * own div.
 */
import { html, type TemplateResult } from '../../shared/view/render';

export type Fact = [label: string, value: unknown];

/** Figures beside each other, inside a card. */
export function facts(id: string, list: readonly Fact[]): TemplateResult {
  return html`<dl id=${id} class="facts acc-sap-facts">
    ${list.map(([label, value]) => html`<div><dt>${label}</dt><dd>${value}</dd></div>`)}
  </dl>`;
}
