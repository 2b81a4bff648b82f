import { html, type TemplateResult } from '../../shared/view/render';

export interface Notice {
  text: string;
  kind?: string;
  action?: { label: string; act(): void };
}

/** What a view says of itself at its top; errors of the other side stand in red. */
export function notice(id: 'fb-banner' | 'fb-t-banner', told: Notice | null): TemplateResult {
  const { text = '', kind = '', action } = told ?? {};
  const tone = kind === 'server' || kind === 'auth' ? 'bad' : 'wait';
  return html`<div id=${id} class="sp-notice" role="status" data-kind=${kind} data-tone=${tone} ?hidden=${!told}>
    <span id="${id}-text">${text}</span>
    <button
      type="button"
      id="${id}-action"
      class="small"
      ?hidden=${!action}
      @click=${() => action?.act()}
    >${action?.label}</button>
  </div>`;
}
