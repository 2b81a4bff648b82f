import { announce } from '../../shared/view/status-line';
import type { SentReply } from '../messages';
import { threadModel } from '../thread/model';
import { describeError, type SupportOutcome } from '../thread/outcome';
import type { SupportThread, SupportThreadDetail, ThreadState } from '../thread/thread';
import { ask } from './ask';
import { type Composer, createComposer } from './composer';
import type { Notice } from './notice';

export type ThreadScreen = ReturnType<typeof createThreadScreen>;

interface ThreadActions {
  /** The thread stands on the screen as it is now. */
  read(thread: SupportThread): void;
  /** There is none to show. */
  gone(): unknown;
  /** What the list says of it is old. */
  refreshList(): unknown;
}

/** One thread, with the reply that is being written to it. */
export function createThreadScreen(changed: () => void, actions: ThreadActions) {
  let id = '';
  /** Null until it is read. */
  let detail: SupportThreadDetail | null = null;
  let banner: Notice | null = null;
  /** Outlives a look at the list, until another thread or state takes its place. */
  let composer: Composer | null = null;
  let composerFor = '';
  let reading = 0;

  function show(threadId: string, next: SupportThreadDetail | null, told: Notice | null = null): void {
    id = threadId;
    detail = next;
    banner = told;
    const kind = next && threadModel(next.thread, next).composer?.kind;
    if (next && `${id}:${kind}` !== composerFor) {
      composer?.end();
      composer = kind ? createComposer(id, changed, { sent, over }) : null;
      composerFor = `${id}:${kind}`;
    }
    changed();
  }

  /** Reads a thread, which marks it as read. `left`: the owner went on meanwhile, and nothing changed. */
  async function read(threadId: string, why = ''): Promise<'read' | 'failed' | 'left'> {
    const mark = ++reading;
    const isShown = detail !== null && id === threadId;
    show(threadId, isShown ? detail : null);
    const answer = await ask('support-get', { id: threadId });
    if (mark !== reading) return 'left';
    if (answer.ok) {
      show(threadId, answer, why ? { text: why } : null);
      actions.read(answer.thread);
      return 'read';
    }
    if (!isShown || answer.error === 'NOT_FOUND') return 'failed';
    show(threadId, detail, describeError(answer));
    return 'read';
  }

  /** True once the thread stands on the screen. */
  async function open(threadId: string, why = ''): Promise<boolean> {
    const outcome = await read(threadId, why);
    if (outcome === 'failed') leave('مقدرناش نفتح الطلب ده. جرّب تاني بعد شوية.');
    return outcome === 'read';
  }

  function leave(why: string): void {
    announce(why, 'bad');
    actions.gone();
  }

  /** The reply is through: its text goes, and the thread is read again. */
  async function settle(state: ThreadState, why: string): Promise<void> {
    composerFor = '';
    if (detail) show(id, { ...detail, thread: { ...detail.thread, state } });
    await open(id, why);
  }

  async function sent({ thread, imageFailed }: SentReply): Promise<void> {
    await settle(thread?.state ?? 'awaiting_staff', imageFailed ? 'الرد وصل، بس الصورة ماوصلتش.' : '');
    await actions.refreshList();
  }

  function over(why: SupportOutcome): void {
    if (why.kind === 'turn') void settle(why.state, why.text);
    else leave(why.text);
  }

  return {
    get shown() {
      return { id, detail, banner, composer };
    },
    read,
    open,
    /** A thread that the account server cannot show, or a new word on the one that is shown. */
    show,
    /** Drops what is still being read. */
    stop: () => void reading++,
    say: (told: Notice) => show(id, detail, told),
    forget(): void {
      reading++;
      composerFor = '';
      composer?.end();
      composer = null;
      show('', null);
    },
  };
}
