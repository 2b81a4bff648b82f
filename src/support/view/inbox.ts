import type { SupportList, SupportThread } from '../thread/thread';
import { ask } from './ask';

export type Inbox = ReturnType<typeof createInbox>;

/** The threads as they were last read; null where the account server has none to show. */
export function createInbox(changed: () => void) {
  let list: SupportList | null = null;
  let account = 0;

  return {
    get list() {
      return list;
    },
    /** With `peek` nobody is looking, and an answer in it is still to be told of. */
    async refresh({ peek = false } = {}): Promise<void> {
      const asked = account;
      const answer = await ask('support-list', { peek });
      if (asked !== account) return;
      if (answer.ok) list = answer;
      else if (!answer.network) list = null;
      changed();
    },
    /** A thread that was just read is newer than its row. */
    patch({ id, state, title, updatedAt, lastStaffAt }: SupportThread): void {
      if (!list) return;
      const { threads, openThread } = list;
      const patched = (row: SupportThread) => ({
        ...row,
        state,
        title: title || row.title,
        updatedAt: updatedAt ?? row.updatedAt,
        lastStaffAt: lastStaffAt ?? row.lastStaffAt,
        unread: false,
      });
      const isOver = openThread?.id === id && state === 'closed';
      list = {
        ...list,
        threads: threads.map((row) => (row.id === id ? patched(row) : row)),
        openThread: isOver ? null : openThread,
      };
    },
    /** Another account has other threads. */
    forget(): void {
      account++;
      list = null;
    },
  };
}
