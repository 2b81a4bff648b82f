import { emptyState } from '../../shared/view/empty-state';
import type { IconName } from '../../shared/view/icon';
import { show } from '../../shared/view/render';

/** One tab or flow of the Connect view. */
export interface Panel {
  /** Takes the region, which belongs to the panel alone. Sends nothing yet: the owner may never open it. */
  install(region: HTMLElement): void;
  /** The owner came here: paints what is known and loads the rest. `renew` asks a flow for a new authorisation. */
  open(renew?: boolean): unknown;
  /** The owner went elsewhere: ends timers and forgets secrets. */
  leave?(): void;
}

/** Holds the place of a panel that is still to come. */
export function laterPanel(icon: IconName, title: string, text: string): Panel {
  return {
    install: (region) => show(region, emptyState({ icon, title, text })),
    open: () => undefined,
  };
}
