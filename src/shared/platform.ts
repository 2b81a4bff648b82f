/**
 * The browser's extension interface. All code reaches it through this one binding, so that
 * tests (and hosts that are not a browser) can put another object in its place.
 */
export type Platform = typeof chrome;

export let platform: Platform = (globalThis as { chrome?: Platform }).chrome as Platform;

export function usePlatform(replacement: Platform): void {
  platform = replacement;
}

export type StorageArea = chrome.storage.StorageArea;
export type Sender = chrome.runtime.MessageSender;
