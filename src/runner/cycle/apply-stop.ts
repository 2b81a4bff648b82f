import { maybeCheckHostUpdate } from '../../core/host-update/update';
import { quietly } from '../../shared/quietly';
import type { RunRecord } from '../../submissions/records';
import { getRun, setRun, WAIT_OVER } from '../../submissions/run-record';
import { RUN_TITLES, runText } from '../../submissions/run-text';
import type { RunStop } from '../../submissions/stop';
import { setRunAlarm } from '../alarms';

const ERROR_RETRIES = 3;
const ERROR_BACKOFF_MS = 60_000;
export const LONGEST_BACKOFF_MS = ERROR_BACKOFF_MS * 2 ** (ERROR_RETRIES - 1);
/** Something didn't answer, and nothing has changed on the portal: it is tried again until it does. */
const OUTAGES = ['PORTAL_UNREACHABLE', 'PORTAL_ERROR', 'SERVER_UNREACHABLE'];
const TOKEN_WAIT_MS = 30 * 60_000;
const UPDATE_WAIT_MS = 10 * 60_000;

const TIME = new Intl.DateTimeFormat('ar-EG-u-nu-latn', {
  day: 'numeric',
  month: 'long',
  hour: 'numeric',
  minute: '2-digit',
});

const WAITS: readonly (RunRecord['phase'] | undefined)[] = ['waiting_login', 'waiting_token', 'updating'];

/** The one place where a stop becomes what the owner sees and what the run does next. */
export async function applyStop(stop: RunStop, held = stop.held): Promise<void> {
  const run = await getRun();
  const written = await setRun({
    code: stop.code,
    text: stop.text,
    pin_needed: false,
    // Claims that an earlier stop kept are only replaced by others.
    held: held.length ? held : (run.held ?? []),
    outageSince: 0,
    ...effectOf(stop, run, Date.now()),
  });
  await setRunAlarm(WAITS.includes(written.phase));
}

function effectOf(stop: RunStop, run: RunRecord, now: number): RunRecord {
  switch (stop.kind) {
    case 'wait_login':
      return { phase: 'waiting_login' };
    case 'wait_pin':
      return { phase: 'waiting_pin', pin_needed: true };
    case 'wait_token':
      return waitForToken(stop, run.tokenWaitSince || now, now);
    case 'wait_update':
      return waitForUpdate(run.updateSince || now, now);
    case 'blocked':
      return {
        phase: 'blocked',
        ...(stop.code === 'LOGIN_TIMEOUT' && { text: textSince(stop.text, run.waitSince || now) }),
        ...WAIT_OVER,
      };
    case 'halted':
      return { phase: 'halted' };
    case 'error':
      if (OUTAGES.includes(stop.code)) return sitOut(stop, run.outageSince || now, now);
      return countError(stop, (run.errorCount ?? 0) + 1, now);
  }
}

/** A token that shows itself but never signs doesn't reset this clock; only a signature does. */
function waitForToken({ code, text }: RunStop, since: number, now: number): RunRecord {
  if (now - since <= TOKEN_WAIT_MS) return { phase: 'waiting_token', tokenWaitSince: since };
  return {
    phase: 'blocked',
    code: RUN_TITLES[code] ? code : 'TOKEN_TIMEOUT',
    text: textSince(text, since),
    ...WAIT_OVER,
  };
}

function waitForUpdate(since: number, now: number): RunRecord {
  if (now - since <= UPDATE_WAIT_MS) return { phase: 'updating', updateSince: since };
  quietly(() => maybeCheckHostUpdate('retry'));
  return { phase: 'updating', updateSince: now };
}

/** The pause grows with the outage. */
function sitOut({ text }: RunStop, outageSince: number, now: number): RunRecord {
  const pause = Math.min(Math.max(now - outageSince, ERROR_BACKOFF_MS), LONGEST_BACKOFF_MS);
  return { phase: 'error', text: textSince(text, outageSince), outageSince, retryAfter: now + pause };
}

function textSince(text: string, since: number): string {
  return `${text} مستنيين من ${TIME.format(since)}.`;
}

function countError({ code, text: reason }: RunStop, errorCount: number, now: number): RunRecord {
  if (errorCount <= ERROR_RETRIES) {
    const retryAfter = now + ERROR_BACKOFF_MS * 2 ** (errorCount - 1);
    return { phase: 'error', text: `${reason} هنحاول تاني لوحدنا بعد شوية.`, errorCount, retryAfter };
  }
  const text = runText('ERROR_LIMIT', { n: ERROR_RETRIES, text: reason || code });
  return { phase: 'blocked', code: 'ERROR_LIMIT', text, errorCount: 0, retryAfter: 0 };
}
