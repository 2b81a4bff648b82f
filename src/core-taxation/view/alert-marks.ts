/*
 * Writes read marks into the company's alert state through `work.change`, and tells the owner when
 * they couldn't be stored.
 */
import type { Work } from '../../accounting/view/work';
import { announce, NOT_STORED } from '../../shared/view/status-line';
import type { SapAlertState } from '../position/alert-state';
import type { SapAlert } from '../position/alerts';

export function markAlert(work: Work, key: string, read: boolean): Promise<void> {
  return mark(work, { [key]: { read, at: Date.now() } });
}

export function markAllRead(work: Work, alerts: readonly SapAlert[]): Promise<void> {
  const at = Date.now();
  return mark(work, Object.fromEntries(alerts.map(({ id }) => [id, { read: true, at }])));
}

async function mark(work: Work, marks: SapAlertState): Promise<void> {
  // New marks are laid over the stored ones, so marks of other alerts stay and a repeated key
  // takes the newer value.
  const isStored = await work.change(
    'sapAlertState',
    (stored) => ({ ...stored, ...marks }),
    'مراجعة تنبيهات ساب',
  );
  if (!isStored) announce(NOT_STORED, 'bad');
}
