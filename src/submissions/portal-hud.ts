import { platform } from '../shared/platform';
import { quietly } from '../shared/quietly';
import { fieldsOf, numberOf, textOf } from '../shared/records';
import type { RunRecord } from './records';

/** The run's state as the status panel on the tax portal shows it. */
export interface PortalHudState {
  phase: string;
  code: string;
  text: string;
  done: number;
  total: number;
  /** The portal's verdict on the last submitted batch, and that batch's documents by verdict. */
  portal_state: string;
  portal_pending: number;
  portal_valid: number;
  portal_invalid: number;
  at: number;
}

/** What the panel may know of a stored run record; never its other fields. */
export function sanitizePortalHud(run: unknown): PortalHudState {
  const fields = fieldsOf(run);
  const count = (name: keyof PortalHudState) => numberOf(fields[name]) ?? 0;
  return {
    phase: textOf(fields.phase) || 'idle',
    code: textOf(fields.code),
    text: textOf(fields.text),
    done: count('done'),
    total: count('total'),
    portal_state: textOf(fields.portal_state),
    portal_pending: count('portal_pending'),
    portal_valid: count('portal_valid'),
    portal_invalid: count('portal_invalid'),
    at: numberOf(fields.at) ?? Date.now(),
  };
}

/** Shows the run's state on the tab of the portal that it uses, if that listens. */
export function broadcastPortalHud(run: RunRecord): void {
  const { tabId } = run;
  if (typeof tabId !== 'number') return;
  quietly(() => platform.tabs.sendMessage(tabId, { type: 'qv-portal-hud', state: sanitizePortalHud(run) }));
}
