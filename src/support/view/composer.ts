import type { SentReply } from '../messages';
import { validateReply } from '../request/form';
import { type SupportOutcome, supportOutcome } from '../thread/outcome';
import { ask } from './ask';
import { createAttachment, encoded } from './attachment';
import { createSendKey } from './send-key';

export type Composer = ReturnType<typeof createComposer>;

/**
 * The one reply that a thread's state allows, with its picture. For another thread, or another state of the
 * same, there is a new one: what was written for the one never reaches the other.
 */
export function createComposer(
  threadId: string,
  changed: () => void,
  actions: {
    sent(reply: SentReply): unknown;
    /** Nothing can be sent any more. */
    over(why: SupportOutcome): unknown;
  },
) {
  let text = '';
  let sending = false;
  let ended = false;
  let failure: SupportOutcome | null = null;
  const key = createSendKey();
  const forget = (...kinds: SupportOutcome['kind'][]) => {
    if (failure && kinds.includes(failure.kind)) failure = null;
    changed();
  };
  const attachment = createAttachment(changed, () => forget('offline', 'image'));

  return {
    attachment,
    get text() {
      return text;
    },
    get sending() {
      return sending;
    },
    get failure() {
      return failure;
    },
    write(typed: string) {
      text = typed;
      forget('offline', 'field', 'image');
    },
    async submit(): Promise<void> {
      const { picture, working } = attachment;
      if (sending || working || !validateReply(text).ok) return;
      sending = true;
      failure = null;
      changed();
      const answer = await ask('support-reply', {
        id: threadId,
        body: text,
        idempotency_key: key.keyFor(picture, threadId, text),
        ...(picture && { image: await encoded(picture) }),
      });
      sending = false;
      if (ended) return;
      if (answer.ok) return void actions.sent(answer);
      failure = supportOutcome(answer, 'reply', picture);
      if (failure.kind === 'turn' || failure.kind === 'gone') return void actions.over(failure);
      changed();
    },
    end() {
      ended = true;
      attachment.end();
    },
  };
}
