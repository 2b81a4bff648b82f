import type { Tone } from './pill';
import { html, nothing, type TemplateResult } from './render';

interface Field {
  /** The control's own id. */
  id: string;
  label: unknown;
  /** The control itself, with that `id` and, where there is a note, `aria-describedby` the note's id. */
  control: TemplateResult;
  note?: { id: string; text: string; tone?: Tone };
}

/** A labelled control with room for a hint or for what is wrong with it. */
export function field({ id, label, control, note }: Field): TemplateResult {
  return html`<div class="field">
    <label for=${id}>${label}</label>
    ${control}${note ? noteLine(note) : nothing}
  </div>`;
}

/** Changes of the line are read out; an empty one takes no room. */
export function noteLine({ id, text, tone }: { id: string; text: string; tone?: Tone }): TemplateResult {
  return html`<p id=${id} class="note" data-tone=${tone ?? nothing} aria-live="polite">${text}</p>`;
}

/** Marks a control as wrong until it is changed, and takes the owner there; the line with this id says why. */
export function pointTo(control: HTMLElement | null, reason: string): void {
  if (!control) return;
  control.ariaInvalid = 'true';
  control.setAttribute('aria-describedby', reason);
  control.focus({ preventScroll: true });
  // At the edge it would stand behind what lies over it on a phone.
  control.scrollIntoView({ block: 'center' });
  const unmark = () => {
    control.ariaInvalid = null;
    control.removeAttribute('aria-describedby');
  };
  control.addEventListener('input', unmark, { once: true });
}
