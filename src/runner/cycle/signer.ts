import { isHostUpdating, readHostState } from '../../core/host-update/host-state';
import { isPinArmed } from '../../core/sign-gate/armed-pin';
import { certificateBlock, certTaxIdFromStatus } from '../../core/signing-app/certificate';
import { expiryMs } from '../../core/signing-app/certificate-end';
import { askStatus } from '../../core/signing-app/token-status';
import { APP_PAGE, openOwnPage } from '../../shared/own-pages';
import { type Fields, fieldsOf } from '../../shared/records';
import { rightTime } from '../../shared/right-time';
import { getRun, setRun } from '../../submissions/run-record';
import { stopRun } from '../../submissions/stop';
import { updateStop } from './update-stop';

const STATUS_TIMEOUT_MS = 15_000;

/** Nothing is claimed before the token of the logged-in company is there and can sign. */
export async function ensureSigner(taxRin: string): Promise<void> {
  const status = await readStatus();
  const certificate = certTaxIdFromStatus(status);
  if (!certificate) throw stopRun('wait_token', 'CERT_UNREADABLE');
  if (!taxRin) throw stopRun('blocked', 'PORTAL_PROFILE_MISSING');
  if (certificate !== taxRin) throw stopRun('blocked', 'TAX_MISMATCH');
  const fault = tokenFault(status);
  if (fault) throw stopRun('blocked', fault);
  if (status.pin_saved !== true && !(await isPinArmed('run'))) await askForPin();
  await setRun({ pinPrompted: false, pin_needed: false });
}

/** Neither a PIN nor another try helps. */
export function tokenFault(status: unknown): 'CERT_EXPIRED' | 'TOKEN_LOCKED' | null {
  const { not_after, tries_left } = certificateBlock(status);
  if (expiryMs(not_after) < rightTime()) return 'CERT_EXPIRED';
  return tries_left === 0 ? 'TOKEN_LOCKED' : null;
}

async function readStatus(): Promise<Fields> {
  const result = await askStatus(STATUS_TIMEOUT_MS);
  if (!result.ok) {
    if (await isHostUpdating()) throw stopRun('wait_update', 'HOST_UPDATING');
    if (result.error !== 'HOST_NOT_INSTALLED' && result.error !== 'HOST_FORBIDDEN')
      throw stopRun('wait_token', 'HOST_SILENT');
    throw stopRun('blocked', 'HOST_NOT_INSTALLED');
  }
  const answer = fieldsOf(result.response);
  const { signAllowed } = await readHostState();
  if (answer.error === 'HOST_UPDATING' || !signAllowed) throw await updateStop();
  if (answer.ok !== true) throw stopRun('wait_token', 'TOKEN_NOT_READY');
  return answer;
}

/** Brings the PIN field before the owner, once in each wait. */
async function askForPin(): Promise<never> {
  const { pinPrompted } = await getRun();
  if (!pinPrompted) {
    await setRun({ pinPrompted: true });
    await openOwnPage(APP_PAGE).catch(() => undefined);
  }
  throw stopRun('wait_pin', 'PIN_REQUIRED');
}
