import { html, nothing, type TemplateResult } from '../../shared/view/render';

interface ActionRow {
  /** `critical`, `high`, `medium` or `none`. */
  level: string;
  title: unknown;
  state: TemplateResult;
  note: unknown;
  buttons: unknown;
  isRead?: boolean;
}

/** Something that may ask for the owner's hand, with the buttons that do it. */
export function actionRow({ level, title, state, note, buttons, isRead = false }: ActionRow): TemplateResult {
  return html`<div class="acc-row ${isRead ? 'is-read' : ''}" data-level=${level}>
    <span><strong dir="auto">${title}</strong>${state}<small>${note}</small></span>
    ${buttons === nothing ? nothing : html`<div class="row">${buttons}</div>`}
  </div>`;
}
