import type { Choice } from '../../shared/choice';
import { field } from '../../shared/view/field';
import { html, nothing, type TemplateResult } from '../../shared/view/render';

/** What the portal said of a field, by the field's id; what it said of none stands under an empty text. */
export type Why = (id: string) => string;

/** A field with what the portal said of it; the control names the line that says it. */
function judged(
  id: string,
  label: string,
  why: Why,
  control: (told: string | typeof nothing) => TemplateResult,
): TemplateResult {
  const said = why(id);
  const note = { id: `${id}-why`, text: said, tone: 'bad' as const };
  return field({ id, label, control: control(said ? note.id : nothing), ...(said && { note }) });
}

/** What a text field is beside its name. */
interface Typed {
  /** A number, code or amount, which keeps its own direction. */
  isCode?: boolean;
  pattern?: string;
  /** Says what the pattern asks for. */
  title?: string;
  placeholder?: string;
  required?: boolean;
}

export function text(
  id: string,
  label: string,
  name: string,
  value: unknown,
  why: Why,
  { isCode, pattern, title, placeholder, required = false }: Typed = {},
): TemplateResult {
  return judged(
    id,
    label,
    why,
    (told) => html`<input
      id=${id}
      name=${name}
      dir=${isCode ? 'ltr' : nothing}
      pattern=${pattern ?? nothing}
      title=${title ?? nothing}
      placeholder=${placeholder ?? nothing}
      ?required=${required}
      autocomplete="off"
      aria-describedby=${told}
      value=${value}
    />`,
  );
}

export function choice(
  id: string,
  label: string,
  name: string,
  choices: readonly Choice[],
  chosen: string,
  why: Why,
  isFirst = false,
): TemplateResult {
  return judged(
    id,
    label,
    why,
    (told) => html`<select id=${id} name=${name} aria-describedby=${told} ?autofocus=${isFirst}>
      ${choices.map(
        (option) =>
          html`<option value=${option.value} ?selected=${option.value === chosen}>${option.text}</option>`,
      )}
    </select>`,
  );
}
