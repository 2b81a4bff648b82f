import { platform } from '../platform';

const ASK_AGAIN_MS = 1000;

/**
 * Tells the worker while the owner is at this PIN field, by an open port: no update is installed then
 * that would take the extension away under the PIN. Answers what to call after each event of the field
 * and after a change that fires none.
 */
export function reportPinEntry(field: HTMLInputElement): () => void {
  let port: chrome.runtime.Port | null = null;

  return function look() {
    const busy = field.isConnected && (field.matches(':focus') || field.value !== '');
    if (busy === Boolean(port)) return;
    port?.disconnect();
    // A script on a web page may outlive the extension that put it there.
    port = busy && platform.runtime?.id ? platform.runtime.connect({ name: 'pin-input' }) : null;
    // A worker that falls asleep drops its ports, and would wake up without knowing of this one.
    port?.onDisconnect.addListener(() => {
      port = null;
      setTimeout(look, ASK_AGAIN_MS);
    });
  };
}
