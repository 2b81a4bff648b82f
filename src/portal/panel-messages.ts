import { joinTables, messagesFrom, ownPageMessages } from '../core/message-table';
import { isPortalScript, isPortalTopFrame } from '../core/senders';
import { runStatus } from '../core/signing-app/token-status';
import {
  armPinAndRun,
  armPinFromPortal,
  openAppFromPortal,
  resumeForToken,
  syncPortalPanel,
} from './portal-panel';
import { notePortalLive, readPortalPresence, readPortalTabs } from './portal-presence';

export const portalPanelMessages = joinTables([
  ownPageMessages({
    'token-status': tokenStatus,
    'arm-pin': armPinAndRun,
    'welcome-portal-status': readPortalPresence,
  }),
  messagesFrom(isPortalTopFrame, {
    'portal-hud-arm-pin': armPinFromPortal,
  }),
  messagesFrom(isPortalScript, {
    'portal-hud-sync': syncPortalPanel,
    'portal-open-app': openAppFromPortal,
  }),
]);

let wasPlugged = false;

/**
 * Looking at the token is also the moment to look whether the portal is open. A run that waits for the
 * token goes on once it is seen again, not only with the next alarm.
 */
async function tokenStatus() {
  const status = await runStatus();
  const isPlugged = Boolean(status.cert_sha256);
  if (isPlugged && !wasPlugged) await resumeForToken();
  wasPlugged = isPlugged;
  notePortalLive(await readPortalTabs());
  return status;
}
