import { render } from 'lit-html';
import { pointTo } from '../../../shared/view/field';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { NOT_STORED } from '../../../shared/view/status-line';
import { utcDate } from '../../../tax-engine/periods';
import type { EntryField } from './entry-fields';
import './entry-form.css';

type Fields = Readonly<Record<string, EntryField<unknown>>>;
type Values<F extends Fields> = { [K in keyof F]: F[K] extends EntryField<infer V> ? V : never };

interface EntryForm<F extends Fields> {
  id: string;
  /** The button that opens it. */
  toggle: { id: string; text: string; isPrimary?: boolean };
  cancelId: string;
  saveText: string;
  /** What belongs here, where that isn't plain. */
  hint?: string;
  /** In the order in which they stand, by the names that `save` knows them by. */
  fields: F;
  /** Beside the buttons: what the typed figures come to. */
  outcome?: { id: string; of(values: Values<F>): unknown };
  /** Whether it is stored now; a text says what is in the way. What was typed then stays. */
  save(values: Values<F>): Promise<boolean | string>;
  /** After it opened, closed, or could not be saved. */
  repaint(): void;
}

/** A form that folds under its button. Its fields keep what is typed in them, whatever is painted meanwhile. */
export function entryForm<F extends Fields>(given: EntryForm<F>) {
  const { id, toggle, cancelId, saveText, hint, fields, outcome, save, repaint } = given;
  const reasonId = `${id}-problem`;
  let isOpen = false;
  let isSaving = false;
  let problem = '';
  const change = (changes: { open?: boolean; saving?: boolean; problem?: string }) => {
    isOpen = changes.open ?? isOpen;
    isSaving = changes.saving ?? false;
    problem = changes.problem ?? '';
    repaint();
  };
  const formOf = () => document.getElementById(id) as HTMLFormElement;
  const controlOf = (form: HTMLFormElement, field: EntryField<unknown>) =>
    form.elements.namedItem(field.id) as HTMLInputElement;
  const valuesOf = (form: HTMLFormElement) =>
    Object.fromEntries(
      Object.entries(fields).map(([name, field]) => [name, field.read(controlOf(form, field))]),
    ) as Values<F>;

  function open(): void {
    change({ open: true });
    for (const date of formOf().querySelectorAll<HTMLInputElement>('input[type="date"][data-today]'))
      date.value ||= utcDate();
    formOf().querySelector<HTMLElement>('input, select')?.focus();
  }
  function close(): void {
    change({ open: false });
    document.getElementById(toggle.id)?.focus({ preventScroll: true });
  }
  function showOutcome(form: HTMLFormElement): void {
    if (outcome) render(outcome.of(valuesOf(form)), form.querySelector<HTMLElement>(`#${outcome.id}`)!);
  }
  /** Points to the first field in sight that cannot be taken as it is. */
  function hasProblem(form: HTMLFormElement): boolean {
    for (const field of Object.values(fields)) {
      const control = controlOf(form, field);
      const found = control.checkVisibility() && field.problem(control);
      if (!found) continue;
      change({ problem: found });
      pointTo(control, reasonId);
      return true;
    }
    return false;
  }
  async function submit(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    const form = event.currentTarget as HTMLFormElement;
    if (isSaving || hasProblem(form)) return;
    change({ saving: true });
    const outcome = await save(valuesOf(form)).catch(() => false);
    if (outcome !== true) return change({ problem: outcome || NOT_STORED });
    form.reset();
    showOutcome(form);
    // Another company's books may be on show by now.
    if (form.isConnected) close();
    else change({ open: false });
  }

  return {
    button: () => html`<button
      type="button"
      id=${toggle.id}
      class=${toggle.isPrimary ? 'primary' : nothing}
      aria-expanded=${isOpen}
      aria-controls=${id}
      @click=${() => (isOpen ? close() : open())}
    >${toggle.text}</button>`,
    form: (): TemplateResult => html`<form
      id=${id}
      class="card acc-entry acc-form"
      aria-labelledby=${toggle.id}
      novalidate
      ?hidden=${!isOpen}
      @input=${({ currentTarget }: Event) => showOutcome(currentTarget as HTMLFormElement)}
      @submit=${submit}
    >
      ${hint ? html`<p class="cx-hint">${hint}</p>` : nothing}
      <div class="acc-fields">${Object.values(fields).map((field) => field.paint())}</div>
      <footer>
        ${outcome ? html`<p id=${outcome.id} class="acc-outcome" aria-live="polite"></p>` : nothing}
        <p id=${reasonId} class="note" data-tone="bad" role="alert">${problem}</p>
        <button type="submit" class="primary" ?disabled=${isSaving}>${saveText}</button>
        <button type="button" id=${cancelId} class="quiet" @click=${close}>إلغاء</button>
      </footer>
    </form>`,
  };
}
