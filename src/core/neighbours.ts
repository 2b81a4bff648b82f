import type { Failure, Incoming } from '../shared/messages';
import type { Sender } from '../shared/platform';
import type { AccountRecord } from './account/account-record';
import type { SendReply } from './replies';

/**
 * What the signing core calls of the areas beside it. Each has a default that says "not taken" or
 * "nothing to do"; `entries/background.ts` puts the area's own functions in their place.
 */

/** Takes a message (true: answered exactly once, a refused sender included) or leaves it to the next. */
export type Delegate = (message: { type: string }, sender: Sender, reply: SendReply) => boolean;

export type RunTrigger = 'manual' | 'approve' | 'pin' | 'feed' | 'tick';

/** A saved login's state as it may be shown; never carries the secret. */
export interface CredentialStatus {
  ok: true;
  saved: boolean;
  enabled: boolean;
  email_masked: string;
  username_masked: string;
  saved_at: number;
  auto_failed: boolean;
  fail_reason: string;
}

export interface SavedLogin {
  status(): Promise<CredentialStatus>;
  save(
    identity: unknown,
    password: unknown,
    options: { enabled: boolean },
  ): Promise<CredentialStatus | Failure>;
  setEnabled(enabled: boolean, options: { resetFailure: boolean }): Promise<CredentialStatus | Failure>;
  clear(): Promise<CredentialStatus>;
  decrypt(): Promise<{ ok: true; username: string; email: string; password: string } | Failure>;
}

export interface Neighbours {
  runner: {
    handleMessage: Delegate;
    /** Starts one run cycle; never fails to its caller. */
    kick(trigger: RunTrigger): void;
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
  connect: { handleMessage: Delegate };
  support: {
    handleMessage: Delegate;
    /** Paints the count of waiting support threads; with `skipEmpty` an empty badge stays as it is. */
    repaintBadge: ((skipEmpty: boolean) => Promise<void>) | null;
    applySummary(summary: unknown): Promise<unknown>;
    forget(): Promise<unknown>;
  };
  /** The encrypted store of the portal logins; null while it is not loaded. */
  loginStore: { portal: SavedLogin; coreTax: SavedLogin; clearAll(): Promise<unknown> } | null;
  sampleMode: { handleMessage: Delegate };
  localFirst: {
    handleMessage: Delegate;
    /** Puts the runner on the device's own queue for an account that keeps its invoices here. */
    syncRuntime(account: AccountRecord): void;
    connectPollTick(): Promise<unknown>;
  };
  archive: { runSync: ((range: { fromDate: unknown; toDate: unknown }) => Promise<unknown>) | null };
  /** Signs with a token on another computer; null while that road is not loaded. */
  remoteToken: {
    /** Resolves null while no computer is paired. */
    trySign(
      digests: readonly string[],
    ): Promise<{ ok: boolean; signatures?: string[]; error?: string; message?: string } | null>;
  } | null;
}

const notTaken: Delegate = () => false;

export const neighbours: Neighbours = {
  runner: {
    handleMessage: notTaken,
    kick: () => undefined,
    isBusy: () => false,
    portalPageMayUseSavedPin: async () => false,
  },
  connect: { handleMessage: notTaken },
  support: {
    handleMessage: notTaken,
    repaintBadge: null,
    applySummary: async () => false,
    forget: async () => undefined,
  },
  loginStore: null,
  sampleMode: { handleMessage: notTaken },
  localFirst: {
    handleMessage: notTaken,
    syncRuntime: () => undefined,
    connectPollTick: async () => undefined,
  },
  archive: { runSync: null },
  remoteToken: null,
};
