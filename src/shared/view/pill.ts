import type { Tone } from '../tone';
import { html, type TemplateResult } from './render';

export type { Tone } from '../tone';

export function pill(text: string, tone: Tone): TemplateResult {
  return html`<span class="pill" data-tone=${tone}>${text}</span>`;
}

/** Says nothing alone: a word beside it carries the meaning. */
export function dot(tone: Tone, live = false): TemplateResult {
  return html`<span class=${live ? 'dot live' : 'dot'} data-tone=${tone} aria-hidden="true"></span>`;
}
