import { WELCOME_PAGE } from '../shared/own-pages';
import { platform } from '../shared/platform';
import { localArea, storageSet, storedRecord } from '../shared/storage';

/** The last update to a new version; the main page marks it as seen. */
export interface LastUpdateRecord {
  from: string;
  to: string;
  at: number;
  seenInApp: boolean;
}

/** What the welcome page remembers. */
export interface WelcomeRecord {
  /** The fingerprint of the certificate that the owner confirmed as theirs. */
  certOk?: string;
  /** The owner doesn't want to see what's new again. */
  noMore?: boolean;
}

export const KEY_LAST_UPDATE = 'quorvalen_last_update';
export const WELCOME_KEY = 'quorvalen_welcome';

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_LAST_UPDATE]: LastUpdateRecord;
    [WELCOME_KEY]: WelcomeRecord;
  }
}

/** Welcomes a new owner; after an update to a new version shows what's new, unless the owner declined that. */
export async function openHowOnInstall(details: chrome.runtime.InstalledDetails): Promise<void> {
  if (details.reason === 'install') return openWelcomePage();
  const { previousVersion: from } = details;
  const to = platform.runtime.getManifest().version;
  if (details.reason !== 'update' || !from || from === to) return;

  const update = { from, to, at: Date.now(), seenInApp: false };
  // The notes are worth showing even when the record of the update can't be written.
  await storageSet(localArea(), { [KEY_LAST_UPDATE]: update }).catch(() => undefined);
  if ((await storedRecord(WELCOME_KEY))?.noMore) return;
  await openWelcomePage(`?whatsnew=${encodeURIComponent(to)}`);
}

async function openWelcomePage(query = ''): Promise<void> {
  await platform.tabs.create({ url: platform.runtime.getURL(WELCOME_PAGE) + query, active: true });
}
