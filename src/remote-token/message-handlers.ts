/*
 * Joins the remote token to the extension's worker: it builds the operations over the account's
 * relay and this device's own signer, answers the pages' messages with them, and gives the sign
 * gate a way to have a paired host sign. The gate is used in both directions, as
 * `signWithOwnToken` calls it for requests that come from another device.
 */
import { ownPageMessages } from '../core/message-table';
import type { Neighbours } from '../core/neighbours';
import { APPROVED_DEVICE } from '../core/senders';
import { runSign } from '../core/sign-gate/sign-gate';
import { platform } from '../shared/platform';
import { quietly } from '../shared/quietly';
import { accountRelay } from './account-relay';
import { isPairedWithHost } from './client';
import type { LocalSignature } from './decide';
import { remoteToken } from './operations';

export const workerRemoteToken = remoteToken(accountRelay, signWithOwnToken);

export const remoteTokenMessages = ownPageMessages({
  'local-remote-token': workerRemoteToken.handleWorkerOp,
});

/** What the sign gate asks of this area. */
export const remoteSigning: Neighbours['remoteToken'] = {
  isPaired: isPairedWithHost,
  trySign: (digests, tabId) =>
    workerRemoteToken.tryRemoteDigestSign(digests, '', [], (host) => {
      // Compared with undefined because 0 would be a tab id too. The signing does not wait for
      // this message.
      if (tabId !== undefined)
        quietly(() => platform.tabs.sendMessage(tabId, { type: 'qv-token-owner-asked', host }));
    }),
};

/** Signs for another device, whose request the owner has just approved. */
async function signWithOwnToken(digests: readonly string[]): Promise<LocalSignature> {
  const { ok, signatures, error } = await runSign({ digests }, APPROVED_DEVICE);
  if (ok) return { ok, signatures };
  // The general failure gets a name that points to this device's token; other errors pass through
  // unchanged.
  return { ok: false, error: error === 'SIGN_FAILED' ? 'LOCAL_TOKEN_SIGN_FAILED' : error };
}
