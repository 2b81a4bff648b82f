/*
 * Keeps the status panel in step with the worker by two ways: messages that the worker pushes, and
 * a question asked at load and on each return to the page. A push carries only the run's state,
 * while an answer also brings the PIN's readiness.
 */
import { platform } from '../../shared/platform';
import { fieldsOf } from '../../shared/records';
import { send } from '../../shared/view/send';
import type { StatusPanel } from './status-panel';

/** Draws the run's state whenever the worker tells it, and asks for it when the owner comes to another view. */
export function followRun(panel: StatusPanel): void {
  platform.runtime.onMessage.addListener((message: unknown) => {
    const { type, state } = fieldsOf(message);
    if (type === 'qv-portal-hud') panel.showRun(state);
  });

  async function sync() {
    const answer = fieldsOf(await send('portal-hud-sync'));
    // A failed answer leaves the panel as it was, rather than clearing it.
    if (answer.ok !== true) return;
    panel.showRun(answer.state);
    panel.showReadiness({ isPinArmed: answer.pin_armed === true, isHalted: answer.halted === true });
  }
  if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', sync, { once: true });
  else void sync();
  for (const type of ['hashchange', 'popstate', 'focus']) window.addEventListener(type, sync);
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') void sync();
  });
}
