import { choicesOf } from '../../shared/choice';
import { field, noteLine } from '../../shared/view/field';
import { icon } from '../../shared/view/icon';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { selectField } from '../../shared/view/typed-field';

type Values = Record<string, string | boolean>;
/** The fields of a form that hold a text, or a yes or no. */
type Named<F, Kind> = { [K in keyof F]: F[K] extends Kind ? K : never }[keyof F] & string;

interface TextOptions {
  type?: 'text' | 'url' | 'date' | 'number';
  placeholder?: string;
  maxLength?: number;
  note?: { id: string; text: string };
}

/** Enter in a field does what the form's button does. */
export function sending(act: () => unknown) {
  return (event: SubmitEvent) => {
    event.preventDefault();
    act();
  };
}

/**
 * Controls that keep what the owner enters in a record, so that a repaint changes nothing under his hands.
 * `repaint` hears of what changes other controls, `touched` of every letter.
 */
export function formControls<F extends Values>(form: () => F, repaint: () => void, touched?: () => void) {
  const shown = new Set<string>();
  const set = (name: string, value: string | boolean) => Object.assign(form(), { [name]: value });
  const onInput = (name: string) => (event: Event) => {
    set(name, (event.target as HTMLInputElement).value);
    touched?.();
  };

  const input = (name: string, id: string, type: string, { placeholder, maxLength, note }: TextOptions) =>
    html`<input
      id=${id}
      type=${type}
      maxlength=${maxLength ?? nothing}
      dir="ltr"
      placeholder=${placeholder ?? nothing}
      autocomplete="off"
      spellcheck="false"
      aria-describedby=${note?.id ?? nothing}
      .value=${form()[name]}
      @input=${onInput(name)}
    />`;

  return {
    text(name: Named<F, string>, id: string, label: string, options: TextOptions = {}) {
      const { type = 'text', note } = options;
      return field({ id, label, control: input(name, id, type, options), note });
    },

    /** A masked text; with an id for the eye the owner can look at what he typed. */
    secret(
      name: Named<F, string>,
      id: string,
      label: string,
      { placeholder, eye, note }: Omit<TextOptions, 'type'> & { eye?: { id: string; label: string } } = {},
    ): TemplateResult {
      const isShown = shown.has(name);
      const toggle = () => {
        if (!shown.delete(name)) shown.add(name);
        repaint();
      };
      return html`<div class="field">
        <label for=${id}>${label}</label>
        <div class="flow-secret">
          ${input(name, id, isShown ? 'text' : 'password', { placeholder, note })}
          ${
            eye
              ? html`<button
                  type="button"
                  id=${eye.id}
                  class="quiet only-icon"
                  aria-label=${eye.label}
                  aria-pressed=${isShown}
                  @click=${toggle}
                >${icon('hidden')}</button>`
              : nothing
          }
        </div>
        ${note ? noteLine(note) : nothing}
      </div>`;
    },

    choice(
      name: Named<F, string>,
      id: string,
      label: string,
      options: readonly (readonly [string, string])[],
    ) {
      return selectField(id, label, choicesOf(options), form()[name] as string, (value) => {
        set(name, value);
        repaint();
      });
    },

    tick(name: Named<F, boolean>, id: string, label: string): TemplateResult {
      return html`<label class="tick">
        <input
          id=${id}
          type="checkbox"
          .checked=${form()[name]}
          @change=${(event: Event) => set(name, (event.target as HTMLInputElement).checked)}
        />${label}
      </label>`;
    },
  };
}
