/*
 * Draws a thread's state as a small pill, whose text, class and colour tone all come from
 * `stateChip`.
 */
import { html, type TemplateResult } from '../../shared/view/render';
import { stateChip } from '../thread/model';
import type { ThreadState } from '../thread/thread';

/** Whose turn it is. */
export function chip(state: ThreadState): TemplateResult {
  const { text, kind, tone } = stateChip(state);
  return html`<span class="pill sp-chip is-${kind}" data-tone=${tone}>${text}</span>`;
}
