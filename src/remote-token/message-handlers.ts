import { recordSignActivity, trackNativeCall } from '../core/host-update/install-guard';
import { ownPageMessages } from '../core/message-table';
import type { Neighbours } from '../core/neighbours';
import { refusalOfApplication } from '../core/sign-gate/application';
import { cmsListFrom } from '../core/sign-gate/outcome';
import { callNative } from '../core/signing-app/client';
import { platform } from '../shared/platform';
import { quietly } from '../shared/quietly';
import { fieldsOf, textOf } from '../shared/records';
import { accountRelay } from './account-relay';
import { isPairedWithHost } from './client';
import type { LocalSignature } from './decide';
import { remoteToken } from './operations';

/** A whole request, however many digests. */
const SIGN_TIMEOUT_MS = 45_000;

export const workerRemoteToken = remoteToken(accountRelay, signWithOwnToken);

export const remoteTokenMessages = ownPageMessages({
  'local-remote-token': workerRemoteToken.handleWorkerOp,
});

/** What the sign gate asks of this area. */
export const remoteSigning: Neighbours['remoteToken'] = {
  isPaired: isPairedWithHost,
  trySign: (digests, tabId) =>
    workerRemoteToken.tryRemoteDigestSign(digests, '', [], (host) => {
      if (tabId !== undefined)
        quietly(() => platform.tabs.sendMessage(tabId, { type: 'qv-token-owner-asked', host }));
    }),
};

/**
 * Signs for another device, whose request the owner has just approved. It passes beside the sign gate: the
 * application uses the PIN that it has saved, and its own halt holds.
 */
function signWithOwnToken(digests: readonly string[]): Promise<LocalSignature> {
  return trackNativeCall(async () => {
    const refusal = await refusalOfApplication();
    if (refusal) return { ok: false, error: refusal.error };
    const result = await callNative({ cmd: 'sign_batch', digests }, SIGN_TIMEOUT_MS);
    if (!result.ok) return { ok: false, error: result.error };
    const { signatures, cms, error } = fieldsOf(result.response);
    const made = cmsListFrom(signatures ?? [cms].flat(), digests.length);
    if (!made) return { ok: false, error: textOf(error) || 'LOCAL_TOKEN_SIGN_FAILED' };
    await recordSignActivity();
    return { ok: true, signatures: made };
  });
}
