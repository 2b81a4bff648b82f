import { openQuickInvoice } from '../../../quick-invoice/view/composer';
import { openCommandPalette } from './command-palette';

/** Escape needs none: the browser closes the dialog on top and gives the focus back. */
export function install(page: Document): boolean {
  page.addEventListener('keydown', (event) => {
    const opens = opened(event, page);
    if (!opens) return;
    event.preventDefault();
    void opens();
  });
  return true;
}

function opened({ key, code, ctrlKey, metaKey, altKey, target }: KeyboardEvent, page: Document) {
  // An Arabic keyboard gives another letter for the same key.
  if (ctrlKey || metaKey)
    return key.toLowerCase() === 'k' || (code === 'KeyK' && key > '\x7f') ? openCommandPalette : null;
  // A field keeps the focus until the next frame after its dialog has closed.
  const isTyping =
    (target as Element).checkVisibility() &&
    (target as Element).closest('input, select, textarea, dialog') !== null;
  const isLinked = page.getElementById('account-on')?.checkVisibility();
  return key.toLowerCase() === 'n' && !altKey && !isTyping && isLinked ? () => openQuickInvoice() : null;
}
