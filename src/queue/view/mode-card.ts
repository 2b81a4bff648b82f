import { quietly } from '../../shared/quietly';
import { cardHead } from '../../shared/view/card';
import { follow } from '../../shared/view/follow';
import { html, nothing, show } from '../../shared/view/render';
import { send } from '../../shared/view/send';
import { announce, UNEXPECTED_ERROR } from '../../shared/view/status-line';
import { MODES, modeOf } from '../approval/signing-mode';
import { KEY_MODE, type QueueMode } from '../records';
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
  /** What the worker goes by. */
  let kept: QueueMode | undefined;
  const keepCopy = (mode: QueueMode) => quietly(() => localStorage.setItem(KEY_MODE, mode));
  const choose = async (mode: QueueMode) => {
    paint(mode);
    keepCopy(mode);
    const answer = await send('set-mode', { mode });
    if (answer?.ok) return;
    // Nobody may believe that invoices wait for him while they go out unseen, nor the other way round.
    const holding = kept ?? 'review';
    paint(holding);
    keepCopy(holding);
    announce(UNEXPECTED_ERROR, 'bad');
  };

  // The page's own copy fills in until the worker keeps a mode.
  let copy: unknown;
  quietly(() => {
    copy = localStorage.getItem(KEY_MODE);
  });
  paint(modeOf(copy) ?? 'review');
  follow([KEY_MODE], (stored) => {
    kept = modeOf(stored[KEY_MODE]);
    if (kept) paint(kept);
  });
  return true;
}

/** An arrow leads to the other button but doesn't press it: a mode may start signing at once. */
function moveFocus({ key, target }: KeyboardEvent): void {
  const { previousElementSibling, nextElementSibling } = target as Element;
  if (key.startsWith('Arrow'))
    ((previousElementSibling ?? nextElementSibling) as HTMLElement | null)?.focus();
}
