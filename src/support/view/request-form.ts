import type { SentRequest } from '../messages';
import { buildPayload, type RequestContent, type RequestType, validate } from '../request/form';
import type { SystemInfo } from '../request/system-info';
import { type SupportOutcome, supportOutcome } from '../thread/outcome';
import { ask } from './ask';
import { type AttachedPicture, createAttachment, encoded } from './attachment';
import { createSendKey } from './send-key';

/** A request that the server took. */
export interface Sent {
  answer: SentRequest;
  content: RequestContent;
  picture: AttachedPicture | null;
}

interface Draft {
  type: RequestType;
  title: string;
  details: string;
  /** The fields that the owner has left: only there a text that is too short is told of. */
  left: readonly ('title' | 'details')[];
  sending: boolean;
  /** Why the last try came to nothing. */
  failure: SupportOutcome | null;
}

const EMPTY: Draft = { type: 'request', title: '', details: '', left: [], sending: false, failure: null };

export type RequestForm = ReturnType<typeof createRequestForm>;

/** A new request, from its first letter until the server has it. A failed try leaves all of it as it was. */
export function createRequestForm(
  changed: () => void,
  actions: { sent(request: Sent): unknown; openInstead(threadId: string, why: string): unknown },
) {
  let draft = EMPTY;
  const key = createSendKey();
  const change = (next: Partial<Draft>) => {
    draft = { ...draft, ...next };
    changed();
  };
  const newAttachment = () => createAttachment(changed, () => withoutFailure('offline', 'image'));
  let attachment = newAttachment();

  function withoutFailure(...kinds: ('offline' | 'image' | 'title' | 'details')[]): void {
    const { failure } = draft;
    const kind = failure?.kind === 'field' ? failure.field : failure?.kind;
    if ((kinds as unknown[]).includes(kind)) change({ failure: null });
  }

  function clear(): void {
    attachment.end();
    attachment = newAttachment();
    key.drop();
    change(EMPTY);
  }

  async function submit(system: SystemInfo | null): Promise<void> {
    const { type, title, details } = draft;
    const sentWith = attachment;
    const { picture, working } = sentWith;
    if (draft.sending || working || !validate(draft).ok) return;
    change({ sending: true, failure: null });
    const content = buildPayload(draft, picture && (await encoded(picture)));
    const answer = await ask('feedback-send', {
      feedback: {
        ...content,
        system: { page: 'app', os: system?.os ?? '', chrome: system?.chrome ?? '' },
        idempotency_key: key.keyFor(picture, type, title, details),
      },
    });
    // Cleared for another account, whom this answer does not concern.
    if (attachment !== sentWith) return;
    if (answer.ok) {
      clear();
      return void actions.sent({ answer, content, picture });
    }
    const failure = supportOutcome(answer, 'create', picture);
    const other = failure.kind === 'open-thread' && failure.thread;
    change({ sending: false, failure: other ? null : failure });
    if (other) actions.openInstead(other.id, failure.text);
  }

  return {
    get draft(): Readonly<Draft> {
      return draft;
    },
    get attachment() {
      return attachment;
    },
    /** Whether the owner has put anything into it. */
    get hasContent() {
      return Boolean(draft.title || draft.details || attachment.picture);
    },
    choose: (type: RequestType) => change({ type }),
    write(field: 'title' | 'details', text: string) {
      change({ [field]: text });
      if (field === 'title') withoutFailure('title', 'offline');
      else withoutFailure('details');
    },
    leave: (field: 'title' | 'details') => change({ left: [...draft.left, field] }),
    submit,
    clear,
  };
}
