/*
 * Paints the signing modes as a radio group and passes on the owner's choice. A press paints the
 * mode, keeps a copy in localStorage and sends it to the worker. The first paint comes from that
 * copy; after it, the record that follow reports under the same key takes over.
 */
import { KEY_MODE, type QueueMode } from '../../../runner/queue-records';
import { quietly } from '../../../shared/quietly';
import { cardHead } from '../../../shared/view/card';
import { follow } from '../../../shared/view/follow';
import { html, nothing, show } from '../../../shared/view/render';
import { send } from '../../../shared/view/send';
import { MODES, modeOf } from '../../home/signing-mode';
import './mode-card.css';

/** Whether new invoices wait for the owner's approval. */
export function install(page: Document): boolean {
  const region = page.getElementById('mode-card');
  if (!region) return false;

  const paint = (chosen: QueueMode) => {
    show(
      region,
      html`${cardHead({ title: 'طريقة التوقيع' })}
        <div class="card-body modes" role="radiogroup" aria-label="طريقة التوقيع" @keydown=${moveFocus}>
          ${MODES.map(
            ({ mode, text, note }) => html`<button
              type="button"
              id="mode-${mode}"
              role="radio"
              aria-checked=${mode === chosen}
              aria-label=${text}
              aria-description=${note}
              @click=${() => choose(mode)}
            >
              <span class="mode-text">${text}</span>
              <span id=${mode === chosen ? 'mode-note' : nothing} class="mode-note">${note}</span>
            </button>`,
          )}
        </div>`,
    );
  };
  const choose = (mode: QueueMode) => {
    // Painted before the worker has heard of it, so that the press shows at once. The message
    // isn't awaited; the group is painted again when the stored mode is reported.
    paint(mode);
    quietly(() => localStorage.setItem(KEY_MODE, mode));
    void send('set-mode', { mode });
  };

  // The page's own copy fills in until the worker keeps a mode.
  let copy: unknown;
  quietly(() => {
    copy = localStorage.getItem(KEY_MODE);
  });
  // If the copy names no mode, 'review' is shown, but neither stored nor sent.
  paint(modeOf(copy) ?? 'review');
  follow([KEY_MODE], (stored) => {
    const mode = modeOf(stored[KEY_MODE]);
    // A record without a mode leaves the current paint alone.
    if (mode) paint(mode);
  });
  return true;
}

/** An arrow leads to the other button but doesn't press it: a mode may start signing at once. */
function moveFocus({ key, target }: KeyboardEvent): void {
  const { previousElementSibling, nextElementSibling } = target as Element;
  // All arrows do the same: they go to the previous button or, where there is none, to the next.
  // Between two buttons that swaps the focus: from the second to the first, from the first to the
  // second.
  if (key.startsWith('Arrow'))
    ((previousElementSibling ?? nextElementSibling) as HTMLElement | null)?.focus();
}
