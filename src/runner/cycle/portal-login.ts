import type { RunTrigger } from '../../core/neighbours';
import type { AutoLoginResult } from '../../logins/automatic-login';
import { attemptPortalAutoLogin, noteLoggedIn } from '../../logins/portal-login';
import { ensurePortalTab, notifyLoginOnce } from '../../logins/portal-tab';
import { isLoggedIn } from '../../portal/calls/answers';
import { portalSession } from '../../portal/calls/portal-call';
import type { InvoiceQueue } from '../../queue/invoice-queue';
import type { RunRecord } from '../../submissions/records';
import { getRun, setRun } from '../../submissions/run-record';
import type { RunTextCode } from '../../submissions/run-text';
import { stopRun } from '../../submissions/stop';
import type { PortalLogin } from '../portal/copies';

const LOGIN_WAIT_MS = 30 * 60_000;
const PREPARING: RunRecord = {
  phase: 'entering',
  code: '',
  text: 'تم تسجيل الدخول ✓ — جاري تجهيز المستندات…',
};

/** The run's login on the portal, and the branches that it may use. */
export interface RunLogin extends PortalLogin {
  /** Comma-separated branch numbers; null for all. */
  branches: string | null;
  /** The account's invoices go out as another company: only those that name this one may leave. */
  isGuest?: boolean;
}

/** One pass of a run, once it is logged in. */
export interface Run extends RunLogin {
  /** Chosen once, so that a change of the linked account can't switch it. */
  queue: InvoiceQueue;
}

export async function ensurePortalLogin(trigger: RunTrigger): Promise<RunLogin> {
  const tabId = await ensurePortalTab(trigger);
  const session = await portalSession(tabId);
  if (isLoggedIn(session)) {
    await noteLoggedIn();
    return loggedIn(tabId, session);
  }
  const attempt = await attemptPortalAutoLogin(tabId, await getRun());
  if (attempt.session) return loggedIn(tabId, attempt.session);
  return waitForLogin(attempt);
}

async function loggedIn(
  tabId: number,
  { taxRin, branches }: { taxRin: string; branches: string | null },
): Promise<RunLogin> {
  const run = await getRun();
  // The question stays before the owner while it is looked whether it still holds.
  const isAsked = run.code === 'OTHER_COMPANY' && run.taxRin === taxRin;
  await setRun({
    waitSince: 0,
    loginNotified: false,
    portalLoginAttempted: false,
    taxRin,
    ...(!isAsked && PREPARING),
  });
  return { tabId, taxRin, branches };
}

async function waitForLogin(attempt: AutoLoginResult): Promise<never> {
  const run = await getRun();
  const since = run.waitSince || Date.now();
  await setRun({ waitSince: since, taxRin: '' });
  if (Date.now() - since > LOGIN_WAIT_MS) throw stopRun('blocked', 'LOGIN_TIMEOUT');
  await notifyLoginOnce(run);
  throw stopRun('wait_login', loginCode(attempt));
}

function loginCode({ captcha, failed, reason }: AutoLoginResult): RunTextCode {
  if (captcha) return 'AUTO_LOGIN_CAPTCHA';
  if (failed || reason === 'AUTO_FAILED_LATCHED') return 'AUTO_LOGIN_FAILED';
  return reason === 'PERMISSION_MISSING' ? 'AUTO_LOGIN_NO_PERM' : 'LOGIN';
}
