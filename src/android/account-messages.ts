import { KEY_TOKEN } from '../core/account/account-record';
import { applyBroadcastsFromReply } from '../core/account/broadcasts';
import { KEY_CONSENT } from '../core/account/consent';
import { sendDiagLog } from '../core/account/diagnostics';
import { wipeLink } from '../core/account/link';
import { askServer } from '../core/account/server';
import { messagesFrom } from '../core/message-table';
import type { TokenStatus } from '../core/signing-app/token-status';
import { type Fields, fieldsOf } from '../shared/records';
import { changeRecord, storedRecord } from '../shared/storage';
import { asText } from '../shared/text';
import { takeAccount } from './account';
import type { AndroidBridge } from './bridge';

const NOT_LINKED = { ok: false, error: 'NOT_LINKED' } as const;

export const accountMessages = (bridge: AndroidBridge) =>
  messagesFrom(() => true, {
    'token-status': () => tokenStatus(bridge),
    async 'consent-agreed'() {
      // The page has mostly stored it, with the version of the terms.
      await changeRecord(KEY_CONSENT, (stored) =>
        stored?.agreed ? undefined : { agreed: true, at: Date.now() },
      );
      return { ok: true, cleared: false };
    },
    /** From the app's own sign-in, which has the token. */
    async 'link-account'({ token, email }) {
      if (token) bridge.completeAccountSync(asText(token), asText(email));
      await takeAccount(asText(email));
      return (await storedRecord(KEY_TOKEN)) ? { ok: true, linked: true } : NOT_LINKED;
    },
    async 'unlink-account'() {
      await wipeLink();
      return { ok: true };
    },
    async 'refresh-broadcasts'() {
      const answer = await askServer('broadcasts.php');
      const { items } = 'status' in answer ? fieldsOf(answer.body) : {};
      if (!Array.isArray(items)) return { ok: false };
      await applyBroadcastsFromReply({ broadcasts: items });
      return { ok: true, count: items.length };
    },
    'diag-log': (message) => sendDiagLog(fieldsOf(message).event ?? message),
  });

/** Of a token on the phone's own port; an app that can't tell has none. The pages know by the system who signs. */
function tokenStatus(bridge: AndroidBridge): TokenStatus {
  let told: Fields = {};
  try {
    told = fieldsOf(JSON.parse(bridge.getTokenStatus() || '{}'));
  } catch {
    // None then.
  }
  return { ok: true, summary: '', ...told, host: { ...fieldsOf(told.host), os: 'android' } };
}
