/*
 * Builds a thread detail in the same shape that parseThread gives, from the text just written and
 * the answer to its sending. The ids stay empty, and the thread waits for staff with replies
 * turned off.
 */
import type { SentRequest } from '../messages';
import { isRequestType, type RequestContent } from '../request/form';
import { timeText } from './dates';
import type { SupportThreadDetail } from './thread';

/** A request that was just sent, as far as this page knows it: the server's answer named no thread. */
export function localThread(
  content: RequestContent,
  { ref, type, hasImage }: SentRequest,
  picture: { name: string; mime: string; blob: { size: number } } | null,
  now: number,
): SupportThreadDetail {
  // One moment serves the thread and its message, in the form that the formatters of dates expect.
  const at = timeText(now);
  // The answer's type wins when it is a known one. A file is listed only when a picture was held
  // and the answer confirms it.
  return {
    thread: {
      id: '',
      ref,
      title: content.title,
      type: isRequestType(type) ? type : content.type,
      state: 'awaiting_staff',
      source: 'extension',
      createdAt: at,
      updatedAt: at,
      lastStaffAt: null,
      lastUserAt: at,
      unread: false,
      mine: true,
      requesterEmail: '',
      requesterName: '',
    },
    messages: [
      {
        id: '',
        author: 'user',
        body: content.details,
        createdAt: at,
        mine: true,
        authorEmail: '',
        files:
          picture && hasImage
            ? [{ id: '', name: picture.name, mime: picture.mime, bytes: picture.blob.size }]
            : [],
      },
    ],
    turn: 'wait',
    canReply: false,
  };
}
