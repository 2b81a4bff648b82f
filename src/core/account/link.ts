import type { Failure, Incoming } from '../../shared/messages';
import type { Sender } from '../../shared/platform';
import { quietly } from '../../shared/quietly';
import { textOf } from '../../shared/records';
import { ACCOUNT_SERVER } from '../../shared/settings';
import { localArea, storageRemove, storedRecord } from '../../shared/storage';
import { neighbours } from '../neighbours';
import { FORBIDDEN_SENDER } from '../replies';
import { isOwnScriptOn } from '../senders';
import { KEY_ACCOUNT, KEY_NOTICE, KEY_TOKEN, KEY_VERIFY } from './account-record';
import { checkIn } from './check-in';
import { KEY_CONSENT } from './consent';
import { serializeAccount } from './serialize-account';
import { removeLink } from './unlink';

export type LinkReply = { ok: true; linked: true } | Failure;

const SYNC_PATH = /^(\/(ar|de|fr|tr|es|id|it))?\/account\/extension-sync\.php\?suite=1([&#]|$)/;
const TOKEN = new RegExp(`^${ACCOUNT_SERVER.tokenPrefix}[\\x21-\\x7E]{16,2000}$`);
const MAX_EMAIL = 254;

/** Links the account whose token the server's sync page handed over, in place of any linked before. */
export async function linkAccount(message: Incoming<'link-account'>, sender: Sender): Promise<LinkReply> {
  const { token } = message;
  if (!isSyncPage(sender)) return FORBIDDEN_SENDER;
  if (typeof token !== 'string' || !TOKEN.test(token)) return { ok: false, error: 'BAD_TOKEN' };
  const email = textOf(message.email).slice(0, MAX_EMAIL);
  const now = Date.now();
  if ((await storedRecord(KEY_CONSENT))?.agreed !== true) return { ok: false, error: 'CONSENT_REQUIRED' };
  await serializeAccount(async () => {
    await storageRemove(localArea(), [KEY_NOTICE, KEY_VERIFY]);
    // Another account's answers from the support desk are none of this one's.
    const before = await storedRecord(KEY_ACCOUNT);
    if (before && before.email !== email) await neighbours.support.forget();
    await neighbours.queue.linkWithEmptyQueue({
      [KEY_TOKEN]: token,
      [KEY_ACCOUNT]: { linked: true, email, checked_at: now },
    });
  });
  // The link stands whatever the check-in brings; the next one fills what this one could not.
  await checkIn().catch(() => undefined);
  // The owner is looking: his invoices don't wait for the next timer.
  quietly(() => neighbours.runner.feed());
  return { ok: true, linked: true };
}

/** The owner's own unlink; a link that the server ended leaves a notice, this one none. */
export function wipeLink(): Promise<void> {
  return serializeAccount(() => removeLink());
}

/** The extension's own script in the top frame of a tab that shows the sync page. */
function isSyncPage(sender: Sender): boolean {
  return (
    isOwnScriptOn(sender, ACCOUNT_SERVER.origin) &&
    sender.tab !== undefined &&
    (sender.frameId ?? 0) === 0 &&
    isSyncAddress(sender.url ?? '')
  );
}

function isSyncAddress(url: string): boolean {
  return url.startsWith(ACCOUNT_SERVER.origin) && SYNC_PATH.test(url.slice(ACCOUNT_SERVER.origin.length));
}
