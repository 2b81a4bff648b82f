import type { Incoming } from '../shared/messages';
import type { Sender } from '../shared/platform';
import type { StorageKey } from '../shared/storage';
import { localArea, type StoredRecords, storageSet } from '../shared/storage';
import type { AccountRecord } from './account/account-record';

/**
 * What the signing core calls of the areas beside it. Each has a default that says "not taken" or
 * "nothing to do"; `entries/background.ts` puts the area's own functions in their place.
 */

export type RunTrigger = 'manual' | 'approve' | 'pin' | 'feed' | 'tick';

export interface Neighbours {
  runner: {
    /** Starts one run cycle; never fails to its caller. */
    kick(trigger: RunTrigger): void;
    /** As every few minutes: reads the queue anew, then starts a run. */
    feed(): unknown;
    /** True while this worker runs a cycle. */
    isBusy(): boolean;
    /** Whether a request of the portal page proves itself well enough for the saved PIN; never fails. */
    portalPageMayUseSavedPin(
      sender: Sender,
      request: Incoming<'sign'>,
      digests: readonly string[],
      newDigests: readonly string[],
    ): Promise<boolean>;
  };
  queue: {
    /** Stores the link to an account, whose queue begins empty. */
    linkWithEmptyQueue(link: Partial<StoredRecords>): Promise<void>;
  };
  support: {
    applySummary(summary: unknown): Promise<unknown>;
    forget(): Promise<unknown>;
  };
  /** The encrypted store of the portal logins. */
  loginStore: {
    /** The records of the saved logins, which go with the link in one step. */
    keys: readonly StorageKey[];
    clearAll(): Promise<unknown>;
  };
  localFirst: {
    /** Without a way to the account server's queue, the invoices of every account are kept here. */
    keepsAll: boolean;
    /** Puts the runner on the device's own queue for an account that keeps its invoices here. */
    syncRuntime(account: AccountRecord): unknown;
    /** Gives the invoices that wait for an item code what the map of codes holds now; resolves how many changed. */
    itemMapChanged(): Promise<number>;
  };
  /** Signs with a token on another computer; null while that road is not loaded. */
  remoteToken: {
    isPaired(): Promise<boolean>;
    /** Resolves null while no computer is paired. The tab that asked is told whose approval it waits for. */
    trySign(
      digests: readonly string[],
      tabId?: number,
    ): Promise<{ ok: boolean; signatures?: string[]; error?: string; message?: string } | null>;
  } | null;
}

export const neighbours: Neighbours = {
  runner: {
    kick: () => undefined,
    feed: () => undefined,
    isBusy: () => false,
    portalPageMayUseSavedPin: async () => false,
  },
  queue: { linkWithEmptyQueue: (link) => storageSet(localArea(), link) },
  support: {
    applySummary: async () => false,
    forget: async () => undefined,
  },
  loginStore: { keys: [], clearAll: async () => undefined },
  localFirst: {
    keepsAll: false,
    syncRuntime: () => undefined,
    itemMapChanged: async () => 0,
  },
  remoteToken: null,
};
