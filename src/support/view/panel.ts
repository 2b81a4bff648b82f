/*
 * Runs the panel: it holds the current screen and ties the form, the thread screen and the inbox
 * together. Whatever changes calls paint(), which draws everything from the shared variables and
 * then starts an opening that had to wait for a sending. Plain screens are entered through
 * enter(), threads through openThread() or sent(), because those need something to read. The first
 * paint must come before any use of dialog().
 */
import { show } from '../../shared/view/render';
import type { SystemInfo } from '../request/system-info';
import type { ThreadFilter } from '../thread/list';
import { localThread } from '../thread/local-thread';
import { OPEN_THREAD } from '../thread/outcome';
import type { SupportThread } from '../thread/thread';
import { ask } from './ask';
import type { Inbox } from './inbox';
import { openImage } from './open-image';
import { createPlaceKeeper, focusStart } from './panel-focus';
import { type PanelActions, type PanelScreen, panelView } from './panel-view';
import { createRequestForm, type Sent } from './request-form';
import { readSystem } from './system';
import { createThreadScreen } from './thread-screen';
import './panel.css';
import './request-form.css';
import './threads.css';

export type Panel = ReturnType<typeof createPanel>;

const PICTURE_LOST = 'الطلب وصل، بس الصورة ماوصلتش. ابعتها في رد بعد ما الدعم يرد.';

/** The drawer beside the work: a new request, the list of all, or one thread. */
export function createPanel(
  region: HTMLElement,
  inbox: Inbox,
  told: { threadRead(thread: SupportThread): void; toggled(isOpen: boolean): void },
) {
  let screen: PanelScreen = 'form';
  let filter: ThreadFilter = 'all';
  let system: SystemInfo | null = null;
  /** The owner asked for the empty form, though there are requests to show. */
  let wantsForm = false;
  /** Waits until what is being sent is through. */
  let next: (() => unknown) | null = null;
  const place = createPlaceKeeper();

  const form = createRequestForm(paint, { sent, openInstead });
  const thread = createThreadScreen(paint, {
    read(shown) {
      inbox.patch(shown);
      told.threadRead(shown);
    },
    gone() {
      // The screen changes at once by the list as it is known; the refresh corrects it afterwards.
      enter(home());
      void inbox.refresh();
    },
    refreshList: () => inbox.refresh(),
  });

  function paint(): void {
    show(region, panelView({ screen, filter, system, isBusy: isBusy(), form, thread, inbox }, actions));
    // Only now, as the repaint may have disabled or removed the control that had the keyboard.
    if (dialog().open) place.keep(dialog());
    if (!next || isBusy()) return;
    const go = next;
    // Cleared before the call, because go() paints again and would otherwise start itself a second
    // time.
    next = null;
    void go();
  }

  const dialog = () => region.querySelector('dialog')!;
  // Either a new request or a reply being sent makes the panel busy.
  const isBusy = () => form.draft.sending || thread.shown.composer?.sending === true;
  const home = (): PanelScreen => (inbox.list?.threads.length ? 'list' : 'form');

  function enter(chosen: PanelScreen): void {
    // The thread screen is stopped before another one takes its place.
    thread.stop();
    screen = chosen;
    paint();
    if (dialog().open) focusStart(dialog());
  }

  function reveal(): void {
    if (dialog().open) return;
    dialog().showModal();
    told.toggled(true);
    // The panel does not wait for these facts. Until they arrive the form shows those of the last
    // opening, or none.
    void readSystem().then((read) => {
      system = read;
      paint();
    });
  }

  function open(): void {
    if (dialog().open) return;
    wantsForm = false;
    // A draft goes before the list, so nothing written is hidden. enter() comes before reveal() so
    // that the dialog appears with the right screen; it cannot set the focus yet, which is why
    // focusStart() follows.
    enter(form.hasContent ? 'form' : home());
    reveal();
    focusStart(dialog());
    void inbox.refresh();
  }

  async function openThread(id: string, why = ''): Promise<void> {
    if (isBusy()) {
      // Only the last wish is kept, and the promise resolves at once, before that thread is
      // opened.
      next = () => openThread(id, why);
      return;
    }
    wantsForm = false;
    screen = 'thread';
    // The reading starts first but is awaited only after reveal(), so the panel appears without
    // waiting for the answer.
    const reading = thread.open(id, why);
    reveal();
    if (await reading) focusStart(dialog());
  }

  async function sent({ answer, content, picture }: Sent): Promise<void> {
    const why = answer.imageFailed ? PICTURE_LOST : '';
    screen = 'thread';
    // An answer without a thread counts as a failed read. Then the request is shown from what was
    // just sent, so the owner still sees it on its screen.
    const read = answer.thread ? await thread.read(answer.thread.id, why) : 'failed';
    if (read === 'failed')
      thread.show('', localThread(content, answer, picture, Date.now()), why ? { text: why } : null);
    // Once the owner has left the thread, the focus is not moved.
    if (read !== 'left') focusStart(dialog());
    await inbox.refresh();
  }

  async function openInstead(id: string, why: string): Promise<void> {
    await openThread(id, why);
    await inbox.refresh();
  }

  /** Only one request can be open: the owner goes on with that, unless it was closed meanwhile. */
  async function begin(): Promise<void> {
    const other = inbox.list?.openThread;
    if (other) await openThread(other.id, OPEN_THREAD);
    // Looked up again, since reading the thread may have patched the list. If it turned out
    // closed, `openThread` is now null and the form follows; if still open, the owner stays on it.
    // A lost list gives undefined and also stops here.
    if (inbox.list?.openThread !== null) return;
    wantsForm = true;
    enter('form');
  }

  async function openFile(id: string): Promise<void> {
    const file = await ask('support-file', { id });
    if (file.ok) openImage(file.b64, file.mime);
    else thread.say({ text: 'مقدرناش نفتح الصورة دي.' });
  }

  const actions: PanelActions = {
    focused: place.note,
    submit: () => void form.submit(system),
    openThread: (id) => void openThread(id),
    openFile: (id) => void openFile(id),
    filter(chosen) {
      filter = chosen;
      paint();
    },
    begin: () => void begin(),
    back() {
      wantsForm = false;
      if (!isBusy()) enter(home());
    },
    close() {
      // Only closes the dialog; the rest happens in closed(), which its close event calls.
      if (!isBusy()) dialog().close();
    },
    /** However it was closed. */
    closed() {
      thread.stop();
      // Opened by the address, the panel leaves the browser no place to go back to.
      dialog().querySelector<HTMLElement>(':focus')?.blur();
      // Comes after the blur, since the listener may put the keyboard on a control outside the
      // panel.
      told.toggled(false);
    },
  };
  // paint() reads `form`, `thread` and `actions`, so it can run only once all of them are set. It
  // also creates the dialog that dialog() takes for granted.
  paint();

  return {
    open,
    openThread,
    /** The list was read, or is gone. */
    listChanged(): void {
      // Opened before any list was read, the panel shows the form; when two threads then arrive,
      // an untouched form gives way to the list. A form with content, or one asked for, stays.
      const isUntouched = screen === 'form' && !wantsForm && !form.hasContent && !isBusy();
      if (isUntouched || (screen === 'list' && !inbox.list)) screen = home();
      paint();
    },
    /** Another account: nothing that was written or read here concerns it. */
    reset(): void {
      // Closes even while something is being sent, unlike the close action. The inbox is not
      // emptied here: the caller does so first, or the repaint would still offer the way back to
      // the old list.
      dialog().close();
      form.clear();
      thread.forget();
      enter('form');
    },
  };
}
