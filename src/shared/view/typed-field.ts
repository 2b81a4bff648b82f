import { live } from 'lit-html/directives/live.js';
import type { Choice } from '../choice';
import { TYPED_FIGURE_FROM_0 } from '../typed-figure';
import { field } from './field';
import { html, nothing, type TemplateResult } from './render';

/** Fields of a form whose values stand in a state: each keystroke goes there at once. */

interface InputOptions {
  type?: 'text' | 'date';
  ltr?: boolean;
  /** A figure from 0 on, or one that fits this pattern. */
  figure?: boolean | string;
  length?: number;
  hint?: string;
  list?: string;
  name?: string;
  isDisabled?: boolean;
  isRequired?: boolean;
  /** When the owner leaves the field with another value. */
  left?: (value: string) => unknown;
}

export function textField(
  id: string,
  label: string,
  value: string,
  change: (value: string) => unknown,
  options?: InputOptions,
): TemplateResult {
  return field({ id, label, control: textInput(id, value, change, options) });
}

export function textInput(
  id: string,
  value: string,
  change: (value: string) => unknown,
  options: InputOptions = {},
): TemplateResult {
  const { type = 'text', ltr, figure, length, hint, list, name, left } = options;
  const { isDisabled = false, isRequired = false } = options;
  return html`<input
    id=${id}
    type=${type}
    name=${name ?? nothing}
    dir=${ltr ? 'ltr' : nothing}
    inputmode=${figure ? 'decimal' : nothing}
    pattern=${figure === true ? TYPED_FIGURE_FROM_0 : figure || nothing}
    title=${figure ? 'رقم زي 1250.75، من غير فواصل' : nothing}
    maxlength=${length ?? nothing}
    placeholder=${hint ?? nothing}
    list=${list ?? nothing}
    autocomplete="off"
    ?disabled=${isDisabled}
    ?required=${isRequired}
    .value=${live(value)}
    @input=${typed(change)}
    @change=${left ? typed(left) : nothing}
  />`;
}

/**
 * The press that leaves the name for the number also brings a known party's number there. Selected, as by the
 * keyboard, it gives way to what is typed.
 */
export function takeWhole(event: MouseEvent): void {
  const { target } = event;
  if (!(target instanceof HTMLInputElement) || target === document.activeElement) return;
  event.preventDefault();
  target.focus();
  target.select();
}

export function typed(change: (value: string) => unknown) {
  return ({ currentTarget }: Event) => change((currentTarget as HTMLInputElement | HTMLSelectElement).value);
}

export function selectField(
  id: string,
  label: string,
  choices: readonly Choice[],
  chosen: string,
  change: (value: string) => unknown,
): TemplateResult {
  return field({
    id,
    label,
    control: selectInput(id, choices, chosen, change),
  });
}

/** `label` is for one without a visible label. */
export function selectInput(
  id: string,
  choices: readonly Choice[],
  chosen: string,
  change: (value: string) => unknown,
  label?: string,
): TemplateResult {
  return html`<select id=${id} aria-label=${label ?? nothing} @change=${typed(change)}>
    ${choices.map(({ value, text }) => html`<option value=${value} .selected=${live(value === chosen)}>${text}</option>`)}
  </select>`;
}
