import { pause } from '../../shared/pause';

export const PATIENCE_MS = 3000;
const LOOK_MS = 100;

/** How long a portal that works slowly may take for one step that must not be repeated. */
export const SLOW_MS = 60_000;

/** Whether the screen has taken what was done to it. It often draws a moment later. */
export async function isTaken(look: () => boolean, patienceMs = PATIENCE_MS): Promise<boolean> {
  const end = Date.now() + patienceMs;
  while (!look()) {
    if (Date.now() >= end) return false;
    await pause(LOOK_MS);
    await freshTask();
  }
  return true;
}

/** In a tab that was long out of sight the browser delays timers that follow from timers by up to a minute. */
function freshTask(): Promise<void> {
  const { port1, port2 } = new MessageChannel();
  return new Promise((begun) => {
    port1.onmessage = () => {
      port1.close();
      begun();
    };
    port2.postMessage(null);
  });
}
