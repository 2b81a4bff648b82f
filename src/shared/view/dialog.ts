import { icon } from './icon';
import { html, nothing, type TemplateResult } from './render';

interface Dialog {
  id: string;
  title: unknown;
  /** Stands under the title. */
  sub?: unknown;
  close?: { id: string; text: string };
  body: TemplateResult;
  actions?: TemplateResult;
  /** `wide` holds tables and forms of several columns, `drawer` settings beside the work. */
  shape?: 'wide' | 'drawer';
}

/**
 * A modal dialog, closed until `openDialog`. The browser moves the focus in (to the control marked
 * `autofocus`, if there is one), closes it with Escape and gives the focus back.
 */
export function dialog({ id, title, sub, close, body, actions, shape }: Dialog): TemplateResult {
  const heading = html`<h2 id="${id}-title">${title}</h2>`;
  return html`<dialog id=${id} class=${shape ?? nothing} aria-labelledby="${id}-title" @pointerdown=${closeFromOutside}>
    <header class="dialog-head">
      ${sub ? html`<div>${heading}${sub}</div>` : heading}
      <button type="button" id=${close?.id ?? nothing} class="quiet only-icon" aria-label=${close?.text ?? 'إغلاق'} @click=${() => closeDialog(id)}>
        ${icon('close')}
      </button>
    </header>
    <div class="dialog-body">${body}</div>
    ${actions ? html`<footer class="dialog-foot">${actions}</footer>` : nothing}
  </dialog>`;
}

export function openDialog(id: string): void {
  const element = dialogOf(id);
  if (element && !element.open) element.showModal();
}

export function closeDialog(id: string): void {
  dialogOf(id)?.close();
}

function dialogOf(id: string): HTMLDialogElement | null {
  return document.querySelector<HTMLDialogElement>(`dialog#${CSS.escape(id)}`);
}

/** The dialog itself is hit only through its backdrop: its parts cover all of it. */
function closeFromOutside(event: PointerEvent): void {
  if (event.target === event.currentTarget) (event.currentTarget as HTMLDialogElement).close();
}
