import type { Tone } from '../tone';
import { html, nothing, type TemplateResult } from './render';

interface Segment<K extends string> {
  key: K;
  text: string;
  count?: number;
  /** Marks the count of something that waits for the owner. */
  tone?: Tone;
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
      ({ key, text, count, tone }) => html`<button
        type="button"
        data-key=${key}
        data-tone=${tone ?? nothing}
        aria-pressed=${key === chosen}
        @click=${() => choose(key)}
      >${text}${count === undefined ? nothing : html` <bdi>${count}</bdi>`}</button>`,
    )}
  </div>`;
}
