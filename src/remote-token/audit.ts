import { changeRecord } from '../shared/storage';
import { KEY_RT_AUDIT, type RtAuditEntry } from './records';

const KEPT = 60;

/** The owner's log of what was signed and paired. What happened stands, also when it can't be noted. */
export async function appendRtAudit(
  role: RtAuditEntry['role'],
  action: RtAuditEntry['action'],
  count: number,
  peer: string,
): Promise<void> {
  const entry: RtAuditEntry = { at: new Date().toISOString(), role, action, count, peer };
  await changeRecord(KEY_RT_AUDIT, (log = []) => [entry, ...log].slice(0, KEPT)).catch(() => undefined);
}
