/*
 * Keeps an alarm that runs the archive sync without the owner, and stores when it last ran, when
 * it runs next and how it ended. The owner's choice of an interval and the outcome of a sync are
 * written to the same record, so each write keeps the other's fields. Registering attaches the
 * listener and then sets the alarm from that record.
 */
import { KEY_ACTIVE_COMPANY } from '../../company/records';
import { ensureAlarm, onAlarm } from '../../shared/alarm';
import type { Incoming } from '../../shared/messages';
import { platform } from '../../shared/platform';
import { quietly } from '../../shared/quietly';
import { changeRecord, storedRecord } from '../../shared/storage';
import { shiftYmFrom } from '../../tax-engine/periods';
import { type ArchiveAutoSyncConfig, DEFAULT_INTERVAL, KEY_ARCHIVE_AUTO_CFG } from '../records';
import { isArchiveSyncRunning, runPortalArchiveSync } from './run-sync';
import type { OpenReturns } from './scheduled-reading';
import { isPartial } from './sync-outcome';

const ARCHIVE_AUTO_ALARM = 'quorvalen-archive-auto-sync';
const ALLOWED_INTERVALS = [0, 30, 60, 240, 1440];
/**
 * Stands in where nothing is stored yet, and fills the fields that a stored record lacks.
 */
const ON: ArchiveAutoSyncConfig = {
  ...{ enabled: true, intervalMinutes: DEFAULT_INTERVAL },
  ...{ lastAutoSyncAt: 0, nextAutoSyncAt: 0, lastAutoStatus: '' },
};

/** Reads the present month by itself, as often as the owner chose, and once a day those whose returns are open. */
export function registerArchiveSchedule(openReturns: OpenReturns): void {
  onAlarm(ARCHIVE_AUTO_ALARM, () => runSilentAutoArchiveSync(openReturns));
  quietly(ensureArchiveAutoAlarm);
}

function normalizeAutoSyncInterval(value: unknown): number {
  // A text such as "60" is accepted as 60. An interval that isn't offered, such as 45, and what is
  // no number become the default, while -5 becomes 0, which means off.
  const minutes = Number(value);
  if (!Number.isFinite(minutes)) return DEFAULT_INTERVAL;
  if (ALLOWED_INTERVALS.includes(minutes)) return minutes;
  return minutes <= 0 ? 0 : DEFAULT_INTERVAL;
}

const timeAfter = (minutes: number) => (minutes > 0 ? Date.now() + minutes * 60_000 : 0);

export async function configureArchiveAutoSync(message: Incoming<'portal-archive-autosync-set'>) {
  const asked = normalizeAutoSyncInterval(message.intervalMinutes ?? DEFAULT_INTERVAL);
  const intervalMinutes = message.enabled === false ? 0 : asked;
  const chosen = {
    enabled: intervalMinutes > 0,
    intervalMinutes,
    nextAutoSyncAt: timeAfter(intervalMinutes),
  };
  // The order matters: the choice wins over what is stored, and the time and status of the last
  // sync are kept.
  const config = await changeRecord(KEY_ARCHIVE_AUTO_CFG, (stored) => ({ ...ON, ...stored, ...chosen }));
  // Cleared in either case, so that no alarm with the former interval remains, nor one after
  // switching off.
  await platform.alarms.clear(ARCHIVE_AUTO_ALARM);
  if (chosen.enabled) await ensureAlarm(ARCHIVE_AUTO_ALARM, intervalMinutes);
  return { ok: true as const, config: config ?? { ...ON, ...chosen } };
}

/** Makes the alarm as the stored schedule says; a new installation begins with an hourly one. */
async function ensureArchiveAutoAlarm(): Promise<void> {
  const config = await storedRecord(KEY_ARCHIVE_AUTO_CFG);
  if (!config) {
    // An empty message names neither a state nor an interval, so it switches the schedule on with
    // the default.
    await configureArchiveAutoSync({});
    return;
  }
  const minutes = config.enabled === false ? 0 : normalizeAutoSyncInterval(config.intervalMinutes);
  if (minutes) await ensureAlarm(ARCHIVE_AUTO_ALARM, minutes);
  else await platform.alarms.clear(ARCHIVE_AUTO_ALARM);
}

async function runSilentAutoArchiveSync(openReturns: OpenReturns): Promise<void> {
  if (isArchiveSyncRunning()) return;
  const { enabled, intervalMinutes } = (await storedRecord(KEY_ARCHIVE_AUTO_CFG)) ?? ON;
  // Written as a negation so that a missing or unreadable interval stops here too.
  if (enabled === false || !(intervalMinutes > 0)) return;
  const month = shiftYmFrom(new Date(), 0);
  const taxRin = (await storedRecord(KEY_ACTIVE_COMPANY)) ?? '';
  // The range is the present month alone; which earlier months are due is worked out later, from
  // openReturns and the archive. The tax number is only a fallback for that of the portal's
  // session.
  const request = { taxRin, fromDate: month, toDate: month, autoSilent: true };
  const answer = await runPortalArchiveSync(request, false, openReturns);
  const lastAutoStatus = statusOf(answer);
  // The owner may have changed the schedule meanwhile: only what this sync knows is written.
  await changeRecord(KEY_ARCHIVE_AUTO_CFG, (stored = ON) => ({
    ...stored,
    lastAutoSyncAt: Date.now(),
    nextAutoSyncAt:
      stored.enabled === false ? 0 : timeAfter(normalizeAutoSyncInterval(stored.intervalMinutes)),
    lastAutoStatus,
  }));
}

/** The books look for "portal_login_needed" to ask the owner for his login. */
function statusOf(answer: Awaited<ReturnType<typeof runPortalArchiveSync>>): string {
  // A sync that was skipped because another one is running has no missingMonths and counts as ok.
  if (answer.ok) return 'missingMonths' in answer && isPartial(answer) ? 'ARCHIVE_INCOMPLETE' : 'ok';
  // A lost login takes precedence over the pause, because waiting for the network wouldn't bring
  // it back.
  if ('pausedNetwork' in answer && answer.pausedNetwork && !answer.loginLost) return 'paused_network';
  const { error } = answer;
  return !error || error === 'PORTAL_LOGIN_REQUIRED' ? 'portal_login_needed' : error;
}
