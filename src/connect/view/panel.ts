import type { Tone } from '../../shared/tone';

/** Sets up one system; takes the place of the tabs until it is done or left. */
export type Flow = 'odoo' | 'woo';

/** The state of the connection that a flow sets up. */
export interface FlowPill {
  text: string;
  tone: Tone;
}

/** One tab or flow of the Connect view. */
export interface Panel {
  /** Takes the region, which belongs to the panel alone. Sends nothing yet: the owner may never open it. */
  install(region: HTMLElement): void;
  /** The owner came here: paints what is known and loads the rest. `renew` asks a flow for a new authorisation. */
  open(renew?: boolean): unknown;
  /** The owner went elsewhere: ends timers and forgets secrets. */
  leave?(): void;
}
