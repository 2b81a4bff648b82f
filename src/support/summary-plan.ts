import { fieldsOf, numberOf, textOf } from '../shared/records';
import { cut } from '../shared/text';
import { compareText } from '../tax-engine/reading';
import { isId, type NotifiedMemory, type SupportSummary } from './records';

export interface SupportPlan {
  summary: Omit<SupportSummary, 'at'>;
  notified: NotifiedMemory;
  /** The thread whose new answer the owner is to be told of. */
  notify: string | null;
}

const NOTIFIED_KEEP = 30;
const TIME_LENGTH = 40;

/**
 * What a summary of the account server changes: one notice for each staff answer. In quiet mode the
 * owner is looking at the threads, so that the answer counts as told. Null for what is no summary.
 */
export function supportPlan(
  given: unknown,
  { notified, quiet }: { notified: unknown; quiet: boolean },
): SupportPlan | null {
  const fields = fieldsOf(given);
  const count = numberOf(fields.awaiting_user) ?? -1;
  if (!Number.isInteger(count) || count < 0) return null;
  const threadId = isId(fields.newest_thread_id) ? fields.newest_thread_id : null;
  const staffAt = cut(textOf(fields.newest_staff_at), TIME_LENGTH) || null;
  const plan: SupportPlan = {
    summary: { awaiting_user: count, newest_staff_at: staffAt, newest_thread_id: threadId },
    notified: readMemory(notified),
    notify: null,
  };
  if (!count || !threadId || !staffAt || plan.notified[threadId] === staffAt) return plan;
  return {
    ...plan,
    notified: remember(plan.notified, threadId, staffAt),
    notify: quiet ? null : threadId,
  };
}

function readMemory(stored: unknown): NotifiedMemory {
  const entries = Object.entries(fieldsOf(stored));
  return Object.fromEntries(
    entries.filter((entry): entry is [string, string] => isId(entry[0]) && typeof entry[1] === 'string'),
  );
}

/** Makes room by age of the answers: the browser hands a stored record back with its keys sorted. */
function remember(memory: NotifiedMemory, threadId: string, staffAt: string): NotifiedMemory {
  const others = Object.entries(memory)
    .filter(([id]) => id !== threadId)
    .sort(([, a], [, b]) => compareText(a, b));
  return Object.fromEntries([...others.slice(1 - NOTIFIED_KEEP), [threadId, staffAt]]);
}
