import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { utcDate } from '../../../tax-engine/periods';
import './entry-form.css';

interface EntryForm {
  id: string;
  /** The button that opens it. */
  toggle: { id: string; text: string; isPrimary?: boolean };
  cancelId: string;
  saveText: string;
  /** Stored: null. Else what is in the way, in one sentence; what was typed then stays. */
  save(form: HTMLFormElement): Promise<string | null>;
  /** After it opened, closed, or could not be saved. */
  repaint(): void;
}

export const NOT_STORED = 'تعذّر الحفظ على هذا الجهاز، وما كتبته موجود كما هو. أعد المحاولة.';

/** A form that folds under its button. Its fields keep what is typed in them, whatever is painted meanwhile. */
export function entryForm({ id, toggle, cancelId, saveText, save, repaint }: EntryForm) {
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
  async function submit(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    if (isSaving) return;
    const form = event.currentTarget as HTMLFormElement;
    change({ saving: true });
    const inTheWay = await save(form).catch(() => NOT_STORED);
    if (inTheWay) return change({ problem: inTheWay });
    form.reset();
    close();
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
    /** `extra` stands beside the buttons, such as what the typed figures come to. */
    form: (fields: TemplateResult, extra: unknown = nothing) => html`<form
      id=${id}
      class="card acc-entry acc-form"
      aria-labelledby=${toggle.id}
      ?hidden=${!isOpen}
      @submit=${submit}
    >
      <div class="acc-fields">${fields}</div>
      <footer>
        ${extra}
        <p class="note" data-tone="bad" role="alert">${problem}</p>
        <button type="submit" class="primary" ?disabled=${isSaving}>${saveText}</button>
        <button type="button" id=${cancelId} class="quiet" @click=${close}>إلغاء</button>
      </footer>
    </form>`,
  };
}
