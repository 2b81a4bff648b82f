import { KEY_TOKEN } from '../core/account/account-record';
import { serializeAccount } from '../core/account/serialize-account';
import { ownPageMessages } from '../core/message-table';
import { platform } from '../shared/platform';
import { storedRecord } from '../shared/storage';
import { linkedSender, senderWith } from './linked-sender';
import { feedbackSend, supportFile, supportGet, supportList, supportReply } from './protocol';
import { supportApplySummary } from './summary';
import type { SupportThread } from './thread/thread';

export const supportMessages = ownPageMessages({
  'feedback-send': async ({ feedback }) =>
    feedbackSend(await linkedSender(), feedback, platform.runtime.getManifest().version),
  'support-list': async ({ peek }) => {
    const token = await storedRecord(KEY_TOKEN);
    const list = await supportList(senderWith(token));
    // The count can wait for the next check-in, the owner not.
    if (list.ok && peek !== true) await countAsSeen(list.threads, token).catch(() => undefined);
    return list;
  },
  'support-get': async ({ id }) => supportGet(await linkedSender(), id),
  'support-reply': async (message) => supportReply(await linkedSender(), message),
  'support-file': async ({ id }) => supportFile(await linkedSender(), id),
});

/** The owner is looking at these threads: their count stands on the badge, without a notice. */
async function countAsSeen(threads: readonly SupportThread[], token: string | undefined): Promise<void> {
  const waiting = threads.filter(({ state }) => state === 'awaiting_user');
  const newest = waiting.reduce<SupportThread | undefined>(
    (latest, thread) =>
      (thread.lastStaffAt ?? '') > (latest?.lastStaffAt ?? '') ? thread : (latest ?? thread),
    undefined,
  );
  const summary = {
    awaiting_user: waiting.length,
    newest_staff_at: newest?.lastStaffAt ?? null,
    newest_thread_id: newest?.id ?? null,
  };
  await serializeAccount(async () => {
    // An answer that outlived its link says nothing of the present one.
    if ((await storedRecord(KEY_TOKEN)) === token) await supportApplySummary(summary, { quiet: true });
  });
}
