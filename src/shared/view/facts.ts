import { html, nothing, type TemplateResult } from './render';

export type Fact = readonly [label: string, value: unknown];

/** Figures of one thing, each under its name, as many beside each other as fit. */
export function facts(list: readonly Fact[], id?: string): TemplateResult {
  return html`<dl id=${id ?? nothing} class="facts">
    ${list.map(([label, value]) => html`<div><dt>${label}</dt><dd>${value}</dd></div>`)}
  </dl>`;
}
