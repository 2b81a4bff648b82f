import type { Incoming } from '../shared/messages';
import { platform, type Sender } from '../shared/platform';
import { quietly } from '../shared/quietly';
import { fieldsOf } from '../shared/records';
import { refreshPublicBroadcasts } from './account/broadcasts';
import { sendDiagLog } from './account/diagnostics';
import { linkAccount, wipeLink } from './account/link';
import { joinTables, messagesFrom, ownPageMessages } from './message-table';
import { clearHalt } from './sign-gate/clear-halt';
import { runSign } from './sign-gate/sign-gate';
import { forgetSavedPin } from './signing-app/token-status';

const anySender = () => true;

export const coreMessages = joinTables([
  ownPageMessages({
    'forget-pin': forgetSavedPin,
    'clear-halt': clearHalt,
    'unlink-account': unlink,
    'refresh-broadcasts': refreshPublicBroadcasts,
    'diag-log': (message) => sendDiagLog(fieldsOf(message).event ?? message),
  }),
  // These two judge their sender themselves.
  messagesFrom(anySender, {
    'link-account': linkFromSyncPage,
    sign: runSign,
  }),
]);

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
