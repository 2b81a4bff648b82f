import { platform } from '../../shared/platform';
import { isRecent } from '../../shared/recent';
import { sessionArea, storageGet, storageRemove, storageSet } from '../../shared/storage';
import { isOwnExtensionPage, isPortalTopFrame } from '../senders';

/** Where the owner is typing a PIN: in a page of the extension, or only in the panel on the portal. */
export type PinPlace = 'page' | 'portal';

/** Outlives the worker, unlike its ports. */
const KEY_PIN_ENTRY = 'quorvalen_pin_entry';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_PIN_ENTRY]: PinPlace;
  }
}

/** By then every field that an earlier worker knew of has told this one. */
const TOLD_AGAIN_MS = 10_000;

const entries: Record<PinPlace, Set<chrome.runtime.Port>> = { page: new Set(), portal: new Set() };
let startedAt = 0;

/** A page, or the panel on the portal, keeps a port of this name open while the owner types a PIN. */
export function registerPinEntryPort(): void {
  startedAt = Date.now();
  platform.runtime.onConnect.addListener((port) => {
    if (port.name !== 'pin-input') return;
    const isOwn = isOwnExtensionPage(port.sender);
    if (!isOwn && !isPortalTopFrame(port.sender)) return;
    const ports = entries[isOwn ? 'page' : 'portal'];
    ports.add(port);
    note();
    port.onDisconnect.addListener(() => {
      ports.delete(port);
      note();
    });
  });
}

export function openPinEntry(): PinPlace | undefined {
  return (['page', 'portal'] as const).find((place) => entries[place].size > 0);
}

/** The place that an earlier worker left behind, for as long as its page may not have told this one. */
export async function formerPinEntry(): Promise<PinPlace | undefined> {
  const area = sessionArea();
  if (!area || !isRecent(startedAt, TOLD_AGAIN_MS)) return undefined;
  return (await storageGet(area, [KEY_PIN_ENTRY]))[KEY_PIN_ENTRY];
}

function note(): void {
  const area = sessionArea();
  const place = openPinEntry();
  if (!area) return;
  if (place) storageSet(area, { [KEY_PIN_ENTRY]: place }).catch(() => undefined);
  else void storageRemove(area, [KEY_PIN_ENTRY]);
}
