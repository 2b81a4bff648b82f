import { KEY_TOKEN } from '../core/account/account-record';
import { askAsAccount } from '../core/account/server';
import { notifyOnce } from '../shared/notify-once';
import { APP_PAGE, openOwnPage } from '../shared/own-pages';
import { platform } from '../shared/platform';
import { quietly } from '../shared/quietly';
import { localArea, storageSet, storedRecord } from '../shared/storage';
import { isId, KEY_SUPPORT_OPEN } from './records';
import { parseList } from './thread/thread';

const SUPPORT_NOTICE_PREFIX = 'qvn-support-';
const TITLE = 'رد جديد من دعم كورفالين';
const GENERIC = 'في رد جديد على طلبك. افتح كورفالين عشان تشوفه.';

/** Tells the owner of a new staff answer; a later one in the same thread takes the notice's place. */
export async function supportNotify(threadId: string): Promise<void> {
  const name = await threadName(threadId).catch(() => '');
  await notifyOnce(SUPPORT_NOTICE_PREFIX + threadId, TITLE, name || GENERIC);
}

/** Read from the list: asking for the thread itself would mark it as read. */
async function threadName(threadId: string): Promise<string> {
  const token = await storedRecord(KEY_TOKEN);
  if (!token) return '';
  const answer = await askAsAccount('support.php?op=list', token);
  const list = 'status' in answer ? parseList(answer.body) : null;
  const thread = list?.threads.find(({ id }) => id === threadId);
  return thread?.title ? [thread.title, thread.ref].filter(Boolean).join(' · ') : '';
}

/** A click on a support notice opens its thread on the main page. */
export function registerSupportNotices(): void {
  platform.notifications.onClicked.addListener((noticeId) => {
    if (!noticeId.startsWith(SUPPORT_NOTICE_PREFIX)) return;
    const threadId = noticeId.slice(SUPPORT_NOTICE_PREFIX.length);
    if (isId(threadId)) quietly(() => openThread(threadId, noticeId));
  });
}

async function openThread(id: string, noticeId: string): Promise<void> {
  await storageSet(localArea(), { [KEY_SUPPORT_OPEN]: { id, at: Date.now() } }).catch(() => undefined);
  await openOwnPage(APP_PAGE);
  await platform.notifications.clear(noticeId);
}
