import type { Incoming } from '../../shared/messages';
import { isHostUpdating } from '../host-update/host-state';
import { recordSignActivity, trackNativeCall } from '../host-update/install-guard';
import { neighbours } from '../neighbours';
import type { NativeFailure, NativeResult } from '../signing-app/client';
import { isGone } from './application';
import { gateChain } from './gate-chain';
import {
  answeredOutcome,
  cmsListFrom,
  lostOutcome,
  type Outcome,
  type SignOrder,
  signedOutcome,
} from './outcome';
import { type Asker, prepareSign } from './prepare-sign';
import { recordOutcome } from './record-outcome';
import { failReply, type SignReply } from './sign-reply';

/**
 * Every signature of this computer's own token passes here; `docs/sign-gate.md` has the rules.
 * Counted as a native call from the start, so that no install begins under it.
 */
export function runSign(request: Incoming<'sign'>, asker: Asker): Promise<SignReply> {
  return trackNativeCall(async () => {
    const prepared = await gateChain(() => prepareSign(request, asker));
    if ('ok' in prepared) return prepared;
    const { order, answer } = prepared;
    const outcome = await outcomeOf(order, await answer, asker);
    await gateChain(() => recordOutcome(order.fresh, outcome));
    if (outcome.marks === 'signed') await recordSignActivity();
    return outcome.reply;
  });
}

async function outcomeOf(order: SignOrder, result: NativeResult, asker: Asker): Promise<Outcome> {
  if (result.ok) return answeredOutcome(order, result.response);
  const neverRan = !result.posted || isGone(result);
  return neverRan ? signElsewhere(order, result, asker) : lostOutcome(result);
}

/**
 * Without the application here, a paired computer's token may sign for the portal's page. Not for the runner:
 * it made sure that this computer's token is the company's, and knows nothing of another one.
 */
async function signElsewhere(order: SignOrder, failure: NativeFailure, asker: Asker): Promise<Outcome> {
  const remote = 'internal' in asker ? null : await askPairedToken(order.fresh, asker.tab?.id);
  const cms = remote?.ok ? cmsListFrom(remote.signatures, order.fresh.length) : null;
  if (cms) return signedOutcome(order, cms);
  const updating = failure.error === 'HOST_NOT_INSTALLED' && (await isHostUpdating().catch(() => false));
  const error = remote?.error || (updating ? 'HOST_UPDATING' : failure.error);
  return { marks: 'free', reply: failReply(error, { detail: remote?.message || failure.detail }) };
}

async function askPairedToken(digests: readonly string[], tabId?: number) {
  return neighbours.remoteToken?.trySign(digests, tabId).catch(() => null);
}
