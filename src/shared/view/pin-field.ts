import { bounds, HINT } from '../pin-rules';
import { editPin } from './pin-editing';
import { reportPinEntry } from './pin-port';

export * from '../pin-rules';

export interface PinFieldOptions {
  /** Shows the hint while something typed has no place in a PIN; any other text in it stays. */
  hint?: Pick<HTMLElement, 'textContent'> | null;
  min_pin_len?: number;
  max_pin_len?: number;
  min?: number;
  max?: number;
}

export interface PinField {
  /** Empties the field, so that a PIN that was sent does not stay on the page. */
  reset(): void;
  /** Takes the lengths that the token asks for from a status answer. */
  setBounds(token: unknown): void;
}

/** Binds the rules to one input field; null without one. */
export function attach(field: HTMLInputElement | null, options: PinFieldOptions = {}): PinField | null {
  if (!field) return null;
  const { hint } = options;
  const editing = editPin(field, bounds(options).max, (dropped) => {
    if (hint && (dropped || hint.textContent === HINT)) hint.textContent = dropped ? HINT : '';
  });
  for (const [type, handle] of Object.entries(editing))
    field.addEventListener(type, (event) => {
      // A script may only set the value, which is cleaned like the browser's autofill.
      if (event.isTrusted || type === 'input') handle(event);
    });
  const report = reportPinEntry(field);
  for (const type of ['focus', 'blur', 'input']) field.addEventListener(type, report);
  return {
    reset() {
      field.value = '';
      report();
    },
    setBounds(token) {
      field.maxLength = bounds(token).max;
    },
  };
}
