import { KEY_TOKEN } from '../core/account/account-record';
import { askAsAccount, serverFailure } from '../core/account/server';
import { storedRecord } from '../shared/storage';
import type { SupportSender } from './protocol';

/** A picture takes its time on a slow line. */
const FEEDBACK_TIMEOUT_MS = 60_000;

/** Asks with the linked account's token. `refusal` tells what an answer means before its body is read. */
export async function linkedSender(refusal = serverFailure): Promise<SupportSender> {
  return senderWith(await storedRecord(KEY_TOKEN), refusal);
}

/** By itself, a 401 counts against the link. */
export function senderWith(token: string | undefined, refusal = serverFailure): SupportSender {
  return async (path, { form, key, file } = {}) => {
    if (!token) return { ok: false, error: 'NOT_LINKED' };
    const answer = await askAsAccount(path, token, form, {
      timeoutMs: FEEDBACK_TIMEOUT_MS,
      headers: key ? { 'Idempotency-Key': key } : {},
      file,
    });
    if ('network' in answer) return { ok: false, error: 'SERVER_UNREACHABLE', network: true };
    return (await refusal(answer, token)) ?? answer;
  };
}
