import { html } from './render';

/** An ending such as ".csv" keeps its dot in front, also inside an Arabic sentence. */
export function withEndings(text: string): unknown {
  return text
    .split(/(\.[a-z]{3,4}\b)/)
    .map((part, index) => (index % 2 ? html`<bdi dir="ltr">${part}</bdi>` : part));
}
