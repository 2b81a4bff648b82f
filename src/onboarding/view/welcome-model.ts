import type { PortalPresence } from '../../portal/portal-presence';
import type { ChecklistView } from '../checklist';
import type { OsLabels } from '../os-labels';

/** Everything that the welcome page is painted from. */
export interface WelcomeModel {
  view: ChecklistView;
  labels: OsLabels;
  portal: PortalPresence;
  /** The owner asked to look for the application or the token again, and the answer is on its way. */
  isChecking: boolean;
  recheckCount: number;
  /** Backups were made, and their owner has yet to save the card that opens them elsewhere. */
  lacksCard: boolean;
  /** The owner doesn't want to see this page after updates. */
  noMore: boolean;
  /** Whether the diagnostics reached the clipboard, shortly after they were asked for. */
  copied: 'yes' | 'no' | null;
}

export interface WelcomeActions {
  recheck(): void;
  confirmToken(sha: string): unknown;
  rejectToken(sha: string): void;
  signIn(event: Event): unknown;
  stopOpening(): unknown;
  copyDiagnostics(): unknown;
  closePage(): unknown;
}
