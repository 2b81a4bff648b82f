import { chain } from '../../shared/chain';
import type { Failure } from '../../shared/messages';
import { platform } from '../../shared/platform';
import { quietly } from '../../shared/quietly';
import { type Fields, fieldsOf, isFields, textOf } from '../../shared/records';
import { ACCOUNT_SERVER } from '../../shared/settings';
import { localArea, storageGet, storageSet, storedRecord } from '../../shared/storage';
import { applyHostPolicy, getReducedHostTelemetry } from '../host-update/host-state';
import { maybeCheckHostUpdate } from '../host-update/update';
import { neighbours } from '../neighbours';
import { accountRecord, KEY_ACCOUNT, KEY_TOKEN } from './account-record';
import { applyBroadcastsFromReply } from './broadcasts';
import { applyAccount } from './runtime';
import { serializeAccount } from './serialize-account';
import { apiCall, serverFailure } from './server';

export type CheckInReply = { ok: true } | Failure;

const NOT_LINKED: Failure = { ok: false, error: 'NOT_LINKED' };

const oneAtATime = chain();
let waiting: Promise<CheckInReply> | null = null;

/** A check-in that follows any running one; everybody who asks before it starts shares it. */
export function refreshAccount(): Promise<CheckInReply> {
  waiting ??= oneAtATime(() => {
    waiting = null;
    return checkIn();
  });
  return waiting;
}

/** One account check-in, now. Rejects when what it learned could not be stored. */
export async function checkIn(): Promise<CheckInReply> {
  const startedAt = Date.now();
  const token = await storedRecord(KEY_TOKEN);
  if (!token) return NOT_LINKED;
  const answer = await apiCall(ACCOUNT_SERVER.checkInEndpoint, token, await checkInRequest());
  if ('network' in answer) return { ok: false, error: 'NETWORK' };
  const body = fieldsOf(answer.body);
  // One that fails stops neither the others nor what follows.
  await Promise.allSettled([
    applySupportFromReply(body, token),
    applyHostPolicyFromReply(body),
    applyBroadcastsFromReply(body),
  ]);
  const failure = await serverFailure(answer, token);
  if (failure) return failure;
  if (answer.status < 200 || answer.status > 299 || !carriesAccount(body))
    return { ok: false, error: textOf(body.error) || textOf(body.reason) || `HTTP_${answer.status}` };
  return storeAccount(body, token, startedAt);
}

async function checkInRequest(): Promise<Fields> {
  const host = await getReducedHostTelemetry();
  return {
    product: ACCOUNT_SERVER.productCode,
    ext_version: platform.runtime.getManifest().version,
    ...(host && { host }),
  };
}

function carriesAccount(body: Fields): boolean {
  return body.ok === true && (body.company_id ?? body.email ?? null) !== null;
}

/** Stores nothing when the link was removed or replaced while the server was answering. */
function storeAccount(body: Fields, token: string, at: number): Promise<CheckInReply> {
  return serializeAccount(async () => {
    const stored = await storageGet(localArea(), [KEY_TOKEN, KEY_ACCOUNT]);
    if (stored[KEY_TOKEN] !== token) return NOT_LINKED;
    const isKeptHere = body.local_first === true || neighbours.localFirst.keepsAll;
    const told = { ...body, local_first: isKeptHere };
    const account = accountRecord(told, textOf(fieldsOf(stored[KEY_ACCOUNT]).email), at);
    await storageSet(localArea(), { [KEY_ACCOUNT]: account });
    applyAccount(account);
    return { ok: true };
  });
}

/** The summary belongs to the account: after an unlink or for another account it is dropped. */
async function applySupportFromReply({ support }: Fields, token: string): Promise<void> {
  if (!isFields(support)) return;
  await serializeAccount(async () => {
    if ((await storedRecord(KEY_TOKEN)) === token) await neighbours.support.applySummary(support);
  });
}

async function applyHostPolicyFromReply({ host_policy: policy }: Fields): Promise<void> {
  if (!policy) return;
  await applyHostPolicy(policy);
  quietly(() => maybeCheckHostUpdate('policy'));
}
