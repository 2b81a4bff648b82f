import type { Numbered } from '../../quick-invoice/next-number';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import type { ConnectTab } from '../routes';

/**
 * What the main page's frame calls of the areas that live in its views. Each is null, or does
 * nothing, until `entries/app.ts` puts the area's own functions in its place.
 */
export interface PageNeighbours {
  accounting: {
    /**
     * Shows a tab and its inner tab, as the address names them; an empty tab means the one shown last. May fall
     * back to another. Returns what the address is to name.
     */
    show(tab: string, sub: string): { sub: string; sub2: string };
    /** Whether the owner can go to this tab. */
    hasTab(tab: string): boolean;
    /** Shows what the ledger has of this text, in whichever year. */
    searchLedger(text: string): void;
    /**
     * What a new invoice takes from its company's books: sales to copy and their buyers, and a number that neither
     * they nor the queue have. Null without books.
     */
    earlierSales(
      queued: readonly Numbered[],
      client: string,
    ): Promise<{ docs: readonly LedgerDocument[]; number: string } | null>;
  } | null;
  remoteToken: { refreshUi(): void } | null;
  backup: {
    refreshUi(): void;
    /** Gives the owner the card that opens his backups on another computer. */
    downloadCard(): Promise<unknown>;
    /** Leads the owner to his backups, with the key of his card in its field. */
    openWithKey(key: string): unknown;
    /** Brings what another device had saved beside what is here. */
    bringLeft(): unknown;
    /** Resolves `ok` true once a last snapshot reached the account server, or when there was nothing to save. */
    backupBeforeLogout(): Promise<{ ok: boolean }>;
    /** Keeps a snapshot of the data as it is now; nobody waits for it. */
    autoBackup(reason: string, category: 'action'): unknown;
    /** The same a while after the last of several edits. */
    scheduleActionGroupBackup(reason: string): unknown;
  } | null;
  connect: {
    /** Paints a tab and loads its data. */
    showTab(tab: ConnectTab): void;
    /** Forgets the full API token and webhook secret held for display. */
    dropSecrets(): void;
    /** Ends the wait for the shop's keys. */
    stopPoll(): void;
    /** Lists these codes of the owner's system first among those without an item code. */
    listFirst(codes: readonly string[]): void;
  } | null;
}

export const pageNeighbours: PageNeighbours = {
  accounting: null,
  remoteToken: null,
  backup: null,
  connect: null,
};
