import { keepFocus } from '../../../shared/view/keep-focus';
import { html, type TemplateResult } from '../../../shared/view/render';
import { announce } from '../../../shared/view/status-line';

interface ChangeButton {
  text: string;
  /** What it changes, for those who hear the button without its row. */
  of: string;
  /** With a border only where something is due. */
  isDue?: boolean;
  /** False when it could not be stored. */
  change(): Promise<boolean>;
}

/** Changes the books from a row. When the row goes with it, the keyboard goes on in the one that follows. */
export function changeButton({ text, of, isDue, change }: ChangeButton): TemplateResult {
  const press = async ({ currentTarget }: Event) => {
    const button = currentTarget as HTMLButtonElement;
    const row = button.closest('tr, .acc-row');
    const beside = row?.nextElementSibling ?? row?.previousElementSibling;
    button.disabled = true;
    const isStored = await change();
    button.disabled = false;
    if (!isStored) announce('تعذّر الحفظ على هذا الجهاز، ولم يتغيّر شيء. أعد المحاولة.', 'bad');
    keepFocus(button.isConnected ? button : beside?.querySelector('button'));
  };
  return html`<button type="button" class=${isDue ? 'small' : 'quiet small'} aria-label="${text}: ${of}" @click=${press}>${text}</button>`;
}
