import type { SapAlert } from './alerts';

/** Which alerts the owner has read, by their ids; reminders that he put away stand under `cert:` and theirs. */
export type SapAlertState = Record<string, { read: boolean; at: number }>;

export function isRead(state: SapAlertState, id: string): boolean {
  return state[id]?.read === true;
}

export function unreadAlerts(alerts: readonly SapAlert[], state: SapAlertState): SapAlert[] {
  return alerts.filter(({ id }) => !isRead(state, id));
}

/** The grave alerts that the owner has neither read nor could have seen after the last reading. */
export function detectNewUrgentAlerts(
  before: { alerts: readonly SapAlert[] } | undefined,
  { alerts }: { alerts: readonly SapAlert[] },
  state: SapAlertState,
): SapAlert[] {
  const known = new Set(before?.alerts.map(({ id }) => id));
  return unreadAlerts(alerts, state).filter(
    ({ id, severity }) => (severity === 'critical' || severity === 'high') && !known.has(id),
  );
}
