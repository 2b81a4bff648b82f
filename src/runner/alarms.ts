import { platform } from '../shared/platform';

/** Ticks while a run waits for the login, the token or an update. */
export const RUN_ALARM = 'quorvalen-run';
const RUN_WAIT_PERIOD_MIN = 0.5;
/** Ticks while the portal's verdict on a fresh document is awaited. */
export const STATUS_WATCH_ALARM = 'quorvalen-status-watch';
const STATUS_WATCH_PERIOD_MIN = 0.25;

export function setRunAlarm(on: boolean): Promise<unknown> {
  return setAlarm(RUN_ALARM, RUN_WAIT_PERIOD_MIN, on);
}

export function setStatusWatch(on: boolean): Promise<unknown> {
  return setAlarm(STATUS_WATCH_ALARM, STATUS_WATCH_PERIOD_MIN, on);
}

function setAlarm(name: string, periodInMinutes: number, on: boolean): Promise<unknown> {
  if (!on) return platform.alarms.clear(name);
  return platform.alarms.create(name, { delayInMinutes: periodInMinutes, periodInMinutes });
}
