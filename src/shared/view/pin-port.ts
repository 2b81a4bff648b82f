import { platform } from '../platform';

const ASK_AGAIN_MS = 1000;

/**
 * Tells the worker while the owner is at this PIN field, by an open port: no update is installed then
 * that would close the page under the PIN. Answers what to call after a change that fires no event.
 */
export function reportPinEntry(field: HTMLInputElement): () => void {
  let port: chrome.runtime.Port | null = null;
  let focused = false;

  const look = () => {
    const busy = field.isConnected && (focused || field.value !== '');
    if (busy === Boolean(port)) return;
    port?.disconnect();
    port = busy ? platform.runtime.connect({ name: 'pin-input' }) : null;
    // A worker that falls asleep drops its ports, and would wake up without knowing of this one.
    port?.onDisconnect.addListener(() => {
      port = null;
      setTimeout(look, ASK_AGAIN_MS);
    });
  };
  const follow = (event: Event) => {
    if (event.type !== 'input') focused = event.type === 'focus';
    look();
  };
  for (const type of ['focus', 'blur', 'input']) field.addEventListener(type, follow);
  return look;
}
