import { counted } from '../../../shared/arabic-count';
import { digitsOf, TYPED_FIGURE_FROM_0, typedFigure, withoutThousands } from '../../../shared/typed-figure';
import { field } from '../../../shared/view/field';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { numeric } from '../../../tax-engine/cents';

/** One field of an entry form: how it looks, what is wrong with what stands in it, and what that means. */
export interface EntryField<V> {
  id: string;
  paint(): TemplateResult;
  /** In one sentence; empty when nothing is. */
  problem(control: HTMLInputElement): string;
  read(control: HTMLInputElement): V;
}

interface Look {
  /** Takes two of the form's four columns. */
  isWide?: boolean;
  /** Of the element around the field, which may be hidden. */
  wrapId?: string;
  placeholder?: string;
}

/** A function where it changes with the period on show. */
type Label = string | (() => string);

const fine = () => '';
const textOf = (label: Label) => (typeof label === 'function' ? label() : label);
const named = (label: Label) => `«${textOf(label).replace(/ \*$/, '')}»`;

function labelled(id: string, label: Label, { isWide, wrapId }: Look, control: TemplateResult) {
  return html`<div id=${wrapId ?? nothing} class=${isWide ? 'two' : nothing}>${field({ id, label: textOf(label), control })}</div>`;
}

/** Something to type; figures run from left to right. */
function line(
  id: string,
  label: Label,
  look: Look,
  { length, digits, first }: { length?: number; digits?: 'numeric' | 'decimal'; first?: number },
) {
  return () =>
    labelled(
      id,
      label,
      look,
      html`<input
        id=${id}
        dir=${digits ? 'ltr' : nothing}
        inputmode=${digits ?? nothing}
        maxlength=${length ?? nothing}
        placeholder=${look.placeholder ?? nothing}
        value=${first ?? nothing}
        autocomplete="off"
      />`,
    );
}

export function text(
  id: string,
  label: string,
  { isRequired, length, ...look }: Look & { isRequired?: boolean; length?: number } = {},
): EntryField<string> {
  return {
    id,
    paint: line(id, label, look, { length }),
    problem: ({ value }) => (isRequired && !value.trim() ? `اكتب ${named(label)}.` : ''),
    read: ({ value }) => value.trim(),
  };
}

const DIGITS = ['رقم واحد', 'رقمان', 'أرقام', 'رقماً'] as const;

/** A tax or identity number. It may be left out; half of one would only be refused later. */
export function idNumber(
  id: string,
  label: string,
  { digits, ...look }: Look & { digits?: number } = {},
): EntryField<string> {
  return {
    id,
    paint: line(id, label, look, { digits: 'numeric' }),
    problem({ value }) {
      const typed = digitsOf(value).length;
      if (!value.trim() || typed === (digits ?? typed)) return '';
      return `${named(label)}: المطلوب ${counted(digits ?? 0, DIGITS)}، والمكتوب ${typed}.`;
    },
    read: ({ value }) => digitsOf(value),
  };
}

interface Limits {
  /** Then it is above 0, too. */
  isRequired?: boolean;
  step: number;
  most?: number;
  first?: number;
}

/** A figure from 0; left out it counts as 0. */
export function amount(
  id: string,
  label: Label,
  { isRequired, step, most, first, ...look }: Look & Limits,
): EntryField<number> {
  const read = ({ value }: HTMLInputElement) => numeric(typedFigure(withoutThousands(value)));
  return {
    id,
    paint: line(id, label, look, { digits: 'decimal', first }),
    problem(control) {
      const typed = withoutThousands(control.value).trim();
      const value = read(control);
      if (typed && !FIGURE.test(typed)) return `${named(label)}: اكتب رقماً مثل 1250.50 بدون فواصل.`;
      if (isRequired && value <= 0) return `اكتب ${named(label)} برقم أكبر من صفر.`;
      if (most !== undefined && value > most) return `${named(label)}: الحد الأقصى ${most}.`;
      if (isMultiple(value, step)) return '';
      const rule = step === 0.01 ? 'رقمان على الأكثر بعد العلامة العشرية' : `يُقبل بمضاعفات ${step} فقط`;
      return `${named(label)}: ${rule}.`;
    },
    read,
  };
}

const FIGURE = new RegExp(`^${TYPED_FIGURE_FROM_0}$`);

function isMultiple(value: number, step: number): boolean {
  return Math.abs(Math.round(value / step) * step - value) < step / 1000;
}

export const EARLIEST_MONTH = '1950-01';

/** A day; `isToday` begins with the day on which the form opens. */
export function day(
  id: string,
  label: string,
  { isToday, isRequired, ...look }: Look & { isToday?: boolean; isRequired?: boolean } = {},
): EntryField<string> {
  return {
    id,
    paint: () =>
      labelled(
        id,
        label,
        look,
        html`<input type="date" id=${id} ?data-today=${isToday} min="${EARLIEST_MONTH}-01" max="2099-12-31" />`,
      ),
    problem: ({ value, validity }) =>
      validity.valid && (value || !isRequired) ? '' : `اكتب ${named(label)} كاملاً وصحيحاً.`,
    read: ({ value }) => value,
  };
}

export function month(
  id: string,
  label: string,
  { isRequired, ...look }: Look & { isRequired?: boolean } = {},
): EntryField<string> {
  return {
    id,
    paint: () =>
      labelled(id, label, look, html`<input type="month" id=${id} min=${EARLIEST_MONTH} max="2099-12" />`),
    problem: ({ value, validity }) =>
      validity.valid && (value || !isRequired) ? '' : `اكتب ${named(label)} كاملاً وصحيحاً.`,
    read: ({ value }) => value,
  };
}

export function oneOf(
  id: string,
  label: string,
  options: Readonly<Record<string, string>> | (() => readonly TemplateResult[]),
  { chosen, ...look }: Look & { chosen?(select: HTMLSelectElement): void } = {},
): EntryField<string> {
  return {
    id,
    paint: () =>
      labelled(
        id,
        label,
        look,
        html`<select id=${id} @input=${chosen && (({ currentTarget }: Event) => chosen(currentTarget as HTMLSelectElement))}>${
          typeof options === 'function'
            ? options()
            : Object.entries(options).map(([value, name]) => html`<option value=${value}>${name}</option>`)
        }</select>`,
      ),
    problem: fine,
    read: ({ value }) => value,
  };
}

export function tick(
  id: string,
  label: string,
  { isTicked }: { isTicked?: boolean } = {},
): EntryField<boolean> {
  return {
    id,
    paint: () =>
      html`<label class="tick two"><input type="checkbox" id=${id} ?checked=${isTicked} /><span>${label}</span></label>`,
    problem: fine,
    read: ({ checked }) => checked,
  };
}
