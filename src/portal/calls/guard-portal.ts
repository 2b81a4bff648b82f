import { stopRun } from '../../submissions/stop';
import type { PortalResult } from './answers';

/**
 * What an answer means for a run where stopping is safe, because the call changed nothing on the portal:
 * throws the stop, or hands the answer back.
 */
export function guardPortal(answer: PortalResult): PortalResult {
  const { status, state } = answer;
  if (answer.execFailed || answer.network) throw stopRun('error', 'PORTAL_UNREACHABLE');
  if (isLoginLost(answer)) throw stopRun('wait_login', 'LOGIN');
  if (status === 404) throw stopRun('blocked', 'PORTAL_CHANGED');
  if (status === undefined || status === 0 || status === 429 || status >= 500 || state === 'error')
    throw stopRun('error', 'PORTAL_ERROR');
  return answer;
}

/** The portal found fault with what it was given. */
export function isRefused({ status }: PortalResult): boolean {
  return status === 400 || status === 422;
}

export function isLoginLost({ status, state }: PortalResult): boolean {
  return status === 401 || status === 403 || isLoginMissing({ state });
}

/** The page held no login that could be used, so the call never left it. */
export function isLoginMissing({ state }: PortalResult): boolean {
  return state === 'no_token' || state === 'expired';
}
