import type { ApproveWait, QueueSync } from './records';

/** When the queue was last refreshed, by the device's own clock. */
export function syncText(sync: QueueSync | undefined): string {
  if (!sync?.at) return '';
  const time = new Date(sync.at).toTimeString().slice(0, 5);
  return `آخر تحديث ${time}${sync.ok === false ? ' - التحديث ما اكتملش' : ''}`;
}

/** Why automatic approval waits. */
export function waitNotice(wait: ApproveWait | undefined): string {
  if (!wait?.text_ar) return '';
  return wait.code === 'PIN_NOT_SAVED' ? `${wait.text_ar} اعتمد أول فاتورة بإيدك.` : wait.text_ar;
}
