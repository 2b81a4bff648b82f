import { html, nothing, type TemplateResult } from './render';

interface Segment<K extends string> {
  key: K;
  text: string;
  count?: number;
}

/** One choice out of a few, all in sight: filters and inner tabs. */
export function segments<K extends string>(
  label: string,
  options: readonly Segment<K>[],
  chosen: K,
  choose: (key: K) => void,
): TemplateResult {
  return html`<div class="segments" role="group" aria-label=${label}>
    ${options.map(
      ({ key, text, count }) => html`<button
        type="button"
        data-key=${key}
        aria-pressed=${key === chosen}
        @click=${() => choose(key)}
      >${text}${count === undefined ? nothing : html` <bdi>${count}</bdi>`}</button>`,
    )}
  </div>`;
}
