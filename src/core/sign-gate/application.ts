import { isHostUpdating, readHostState } from '../host-update/host-state';
import { maybeCheckHostUpdate } from '../host-update/update';
import { neighbours } from '../neighbours';
import { callNative, type NativeFailure } from '../signing-app/client';
import { failReply, type Refusal } from './sign-reply';

const STATUS_TIMEOUT_MS = 15_000;

/** Why the signing application may not be asked now. */
export async function refusalOfApplication(): Promise<Refusal | null> {
  const { cls, signAllowed } = await readHostState();
  if (signAllowed) return null;
  if (cls === 'updating') return failReply('HOST_UPDATING', { host_class: cls });
  if (cls === 'legacy') return failReply('LEGACY_HOST_BLOCKED', { host_class: cls });
  maybeCheckHostUpdate('policy').catch(() => undefined);
  return failReply('HOST_TOO_OLD', { host_class: cls });
}

/**
 * The failure that sends a request without a PIN to the paired token: there is one, and no application
 * here. The application gets no sign request then: back at that moment, it would sign with its saved PIN,
 * to which nobody agreed.
 */
export async function goneForPairedToken(): Promise<NativeFailure | null> {
  if (!(await neighbours.remoteToken?.isPaired().catch(() => false))) return null;
  const status = await callNative({ cmd: 'status' }, STATUS_TIMEOUT_MS);
  return !status.ok && isGone(status) ? status : null;
}

export function isGone({ error }: NativeFailure): boolean {
  return error === 'HOST_NOT_INSTALLED' || error === 'HOST_FORBIDDEN';
}

export async function refusalOfInstall(): Promise<Refusal | null> {
  return (await isHostUpdating()) ? failReply('HOST_UPDATING', { host_class: 'updating' }) : null;
}
