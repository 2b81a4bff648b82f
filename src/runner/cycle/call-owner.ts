import { KEY_CALL, ownerCall, supportRepaintBadge } from '../../core/badge';
import { reasonOf } from '../../portal/press-reasons';
import { waitNotice } from '../../queue/notices';
import { KEY_Q_APPROVE_WAIT } from '../../queue/records';
import { notifyOnce } from '../../shared/notify-once';
import { platform } from '../../shared/platform';
import { storageSet, storedRecord } from '../../shared/storage';
import { getRun } from '../../submissions/run-record';
import { RUN_TITLES } from '../../submissions/run-text';

const NOTICE = 'qv-run';
const TITLE = 'فواتيرك واقفة ومستنياك';

/** The login's wait has notices of its own, and for the PIN the page opens. */
const TOLD = ['waiting_login', 'waiting_pin'];
/** Under other names the same wait. */
const WAITS: Readonly<Record<string, string>> = {
  LOGIN_TIMEOUT: 'waiting_login',
  TOKEN_TIMEOUT: 'waiting_token',
  TOKEN_MISSING: 'waiting_token',
};

interface Standstill {
  about: string;
  text: string;
}

/**
 * In the automatic mode nobody looks at the page. So as long as invoices wait for something that only their owner can
 * do, the toolbar button says so, and one notice. Whoever does it before the next run isn't called.
 */
export async function callOwner(given?: Standstill): Promise<void> {
  const reason = given ?? (await standstill());
  const last = await ownerCall();
  const isMade = last !== undefined && last.about === reason?.about;
  if (isMade ? last.isMade : !reason && !last) return;
  const { session } = platform.storage;
  if (reason) await storageSet(session, { [KEY_CALL]: { about: reason.about, isMade } });
  else await session.remove(KEY_CALL);
  await supportRepaintBadge(false);
  if (!isMade) await platform.notifications.clear(NOTICE);
  else if (reason && !TOLD.includes(reason.about)) await notifyOnce(NOTICE, TITLE, reason.text, 1, true);
}

/** What the run waits for, or what keeps invoices from being approved by themselves. */
async function standstill(): Promise<Standstill | null> {
  const { phase = 'idle', code = '', text = '' } = await getRun();
  // The run's own sentence speaks of what stands on the page.
  if (phase === 'halted') return { about: phase, text: reasonOf('HALTED').text };
  const isOwn = phase === 'blocked' || code in RUN_TITLES;
  // It is asked for before anybody knows whether something waits.
  const isStopped = isOwn ? code !== 'CONSENT_REQUIRED' : phase.startsWith('waiting_');
  if (isStopped) return { about: WAITS[code] ?? (isOwn ? code : phase), text };
  const wait = await storedRecord(KEY_Q_APPROVE_WAIT);
  return wait ? { about: WAITS[wait.code] ?? wait.code, text: waitNotice(wait) } : null;
}
