import { resumeArchiveSync } from '../archive/resume';
import { exportSavedLogins, importSavedLogins, portalLoginCard, sapLoginCard } from '../logins/saved-logins';
import type { Incoming } from '../shared/messages';
import { platform, type Sender } from '../shared/platform';
import { quietly } from '../shared/quietly';
import { fieldsOf } from '../shared/records';
import { refreshPublicBroadcasts } from './account/broadcasts';
import { sendDiagLog } from './account/diagnostics';
import { linkAccount, wipeLink } from './account/link';
import { messagesFrom, ownPageMessages } from './message-table';
import { type Delegate, neighbours } from './neighbours';
import { armPinAndRun, armPinFromPortal, openAppFromPortal, syncPortalPanel } from './portal-panel';
import { notePortalLive, readPortalPresence, readPortalTabs } from './portal-presence';
import type { SendReply } from './replies';
import { isPortalScript, isPortalTopFrame } from './senders';
import { clearHalt } from './sign-gate/clear-halt';
import { runSign } from './sign-gate/sign-gate';
import { forgetSavedPin, runStatus } from './signing-app/token-status';

const anySender = () => true;

/** The signing core's own messages, by who may send them. */
const ownMessages: readonly Delegate[] = [
  ownPageMessages({
    'token-status': tokenStatus,
    'forget-pin': forgetSavedPin,
    'arm-pin': armPinAndRun,
    'clear-halt': clearHalt,
    'unlink-account': unlink,
    'refresh-broadcasts': refreshPublicBroadcasts,
    'diag-log': (message) => sendDiagLog(fieldsOf(message).event ?? message),
    'archive-resume-if-needed': resumeArchiveSync,
    'portal-cred-status': portalLoginCard.status,
    'portal-cred-save': portalLoginCard.save,
    'portal-cred-toggle': portalLoginCard.toggle,
    'portal-cred-clear': portalLoginCard.clear,
    'sap-cred-status': sapLoginCard.status,
    'sap-cred-save': sapLoginCard.save,
    'sap-cred-toggle': sapLoginCard.toggle,
    'sap-cred-clear': sapLoginCard.clear,
    'vault-cred-export': exportSavedLogins,
    'vault-cred-import': importSavedLogins,
    'welcome-portal-status': readPortalPresence,
  }),
  messagesFrom(isPortalTopFrame, {
    'portal-hud-arm-pin': armPinFromPortal,
  }),
  messagesFrom(isPortalScript, {
    'portal-hud-sync': syncPortalPanel,
    'portal-open-app': openAppFromPortal,
  }),
  // These two judge their sender themselves.
  messagesFrom(anySender, {
    'link-account': linkFromSyncPage,
    sign: runSign,
  }),
];

/** The areas' own messages, in the order in which they are asked. */
function areas(): { handleMessage: Delegate }[] {
  const { runner, connect, support, sampleMode, localFirst } = neighbours;
  return [runner, connect, support, sampleMode, localFirst];
}

/**
 * The one door of pages and content scripts into the worker. True keeps the channel open for the
 * reply; a message that nobody takes gets none.
 */
export function routeMessage(message: unknown, sender: Sender, reply: SendReply): boolean {
  const { type } = fieldsOf(message);
  if (typeof type !== 'string') return false;
  const typed = message as { type: string };
  return (
    ownMessages.some((takes) => takes(typed, sender, reply)) ||
    areas().some((area) => area.handleMessage(typed, sender, reply))
  );
}

/** Looking at the token is also the moment to look whether the portal is open. */
async function tokenStatus() {
  const status = await runStatus();
  notePortalLive(await readPortalTabs());
  return status;
}

/** The sync page has done its work once the account is linked. */
async function linkFromSyncPage(message: Incoming<'link-account'>, sender: Sender) {
  const link = await linkAccount(message, sender);
  const tab = sender.tab?.id;
  if (link.ok && tab !== undefined) quietly(() => platform.tabs.remove(tab));
  return link;
}

async function unlink() {
  await wipeLink();
  return { ok: true as const };
}
