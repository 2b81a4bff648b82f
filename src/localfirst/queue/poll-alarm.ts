import { ensureAlarm } from '../../shared/alarm';

export const POLL_ALARM_NAME = 'quorvalen-connect-poll';
export const POLL_INTERVAL_MINUTES = 5;

/** Wakes the worker for an account that reads its systems here. The tick of the queue does the reading. */
export function ensureConnectPollAlarm(): Promise<void> {
  return ensureAlarm(POLL_ALARM_NAME, POLL_INTERVAL_MINUTES);
}
