import { ref } from 'lit-html/directives/ref.js';
import { faultText } from '../not-on-phone';
import { fieldsOf, textOf } from '../records';
import { noteLine } from './field';
import { keepFocus } from './keep-focus';
import { attach, bounds, clean, HINT, isValid, lengthText, type PinField } from './pin-field';
import { html, type TemplateResult } from './render';
import { send } from './send';
import './pin-entry.css';

interface PinEntryOptions {
  /** Of the field, of its button and of the line that tells what is wrong. */
  ids: { field: string; save: string; error: string };
  label: string;
  placeholder?: string;
  saveText: string;
  /** Paints the view again; called whenever the entry has something new to show. */
  repaint(): void;
}

/** A field in which the owner types the token's PIN once, for the signatures that come next. */
export interface PinEntry {
  template(): TemplateResult;
  /** True from the moment that the worker took a PIN, until the next one is sent or the field goes. */
  readonly taken: boolean;
  /** Takes the PIN lengths of the plugged-in token from a status answer. */
  setToken(status: unknown): void;
}

const NOT_SAVED = 'مقدرناش نحفظ الرقم السري. جرّب تاني.';

export function createPinEntry({ ids, label, placeholder, saveText, repaint }: PinEntryOptions): PinEntry {
  let field: HTMLInputElement | undefined;
  let control: PinField | null = null;
  let token: unknown;
  let error = '';
  let saving = false;
  let taken = false;

  const say = (text: string) => {
    error = text;
    repaint();
  };
  /** The rules of the field write their hint here. */
  const hint = {
    get textContent() {
      return error;
    },
    set textContent(text) {
      say(text);
    },
  };

  const bind = (element: Element | undefined) => {
    // A field that goes takes with it what was typed and said; the next one starts anew.
    if (control) queueMicrotask(control.reset);
    error = '';
    taken = false;
    field = element as HTMLInputElement | undefined;
    control = attach(field ?? null, { hint, ...bounds(token) });
  };

  const save = async (event: SubmitEvent) => {
    event.preventDefault();
    if (!field || saving) return;
    const pin = clean(field.value);
    taken = false;
    if (pin.dropped) return say(HINT);
    if (!isValid(pin.text, token)) return say(lengthText(token));
    control?.reset();
    saving = true;
    say('');
    const answer = await send('arm-pin', { pin: pin.text });
    saving = false;
    taken = answer?.ok === true;
    say(taken ? '' : refusalText(answer, token));
    keepFocus(taken ? event.submitter : field);
  };

  return {
    get taken() {
      return taken;
    },
    setToken(status) {
      token = status;
      control?.setBounds(status);
    },
    template: () => html`<form class="field" novalidate @submit=${save}>
      <label for=${ids.field}>${label}</label>
      <div class="row pin-row">
        <input
          id=${ids.field}
          type="password"
          placeholder=${placeholder ?? ''}
          aria-describedby=${ids.error}
          aria-invalid=${error !== ''}
          ?disabled=${saving}
          ${ref(bind)}
        />
        <button id=${ids.save} class="primary" ?disabled=${saving} aria-busy=${saving}>
          ${saving ? 'جاري الحفظ…' : saveText}
        </button>
      </div>
      ${noteLine({ id: ids.error, text: error, tone: 'bad' })}
    </form>`,
  };
}

function refusalText(answer: unknown, token: unknown): string {
  const code = textOf(fieldsOf(answer).error);
  if (code === 'PIN_NOT_ENGLISH') return HINT;
  return code === 'PIN_LENGTH_INVALID' ? lengthText(token) : faultText(answer, NOT_SAVED);
}
