import { platform } from '../../shared/platform';
import { fieldsOf } from '../../shared/records';
import { send } from '../../shared/view/send';

/** Draws the run's state whenever the worker tells it, and asks for it when the owner comes to another view. */
export function followRun(draw: (state: unknown) => void): void {
  platform.runtime.onMessage.addListener((message: unknown) => {
    const { type, state } = fieldsOf(message);
    if (type === 'qv-portal-hud') draw(state);
  });

  async function sync() {
    const answer = fieldsOf(await send('portal-hud-sync'));
    if (answer.ok === true) draw(answer.state);
  }
  if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', sync, { once: true });
  else void sync();
  window.addEventListener('hashchange', sync);
  window.addEventListener('popstate', sync);
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') void sync();
  });
}
