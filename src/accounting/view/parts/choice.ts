import { ref } from 'lit-html/directives/ref.js';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';

interface Choice<K extends string> {
  id: string;
  label: string;
  /** The buttons' `data-` attribute that holds their key. */
  data: string;
  /** What the buttons' own ids begin with. */
  buttonIds?: string;
  options: Readonly<Record<K, unknown>>;
  chosen: string;
  choose(key: K): void;
}

/** A group of buttons of which one is pressed: inner tabs and filters. */
export function choice<K extends string>(given: Choice<K>): TemplateResult {
  const { id, label, data, buttonIds, options, chosen, choose } = given;
  return html`<div id=${id} class="segments" role="group" aria-label=${label}>
    ${(Object.keys(options) as K[]).map(
      (key) => html`<button
        type="button"
        id=${buttonIds ? buttonIds + key : nothing}
        class="acc-seg-btn ${key === chosen ? 'on' : ''}"
        aria-pressed=${key === chosen}
        ${ref((button) => {
          if (button) (button as HTMLElement).dataset[data] = key;
        })}
        @click=${() => choose(key)}
      >${options[key]}</button>`,
    )}
  </div>`;
}
