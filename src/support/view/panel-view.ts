/*
 * Draws the whole panel as one dialog from a state object and a set of actions. The screen decides
 * the heading, the content and where a picture goes, and the handlers on the dialog serve all
 * screens at once. Nothing is stored here: an event calls an action or the attachment, and the
 * panel is drawn again by its owner.
 */
import { icon } from '../../shared/view/icon';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import type { SystemInfo } from '../request/system-info';
import { listHeading, type ThreadFilter } from '../thread/list';
import type { Attachment } from './attachment';
import type { Inbox } from './inbox';
import { listFoot, listView } from './list-view';
import type { RequestForm } from './request-form';
import { requestFormFoot, requestFormView } from './request-form-view';
import type { ThreadScreen } from './thread-screen';
import { composerView, threadView } from './thread-view';

export type PanelScreen = 'form' | 'list' | 'thread';

export interface PanelState {
  screen: PanelScreen;
  filter: ThreadFilter;
  system: SystemInfo | null;
  /** While something is sent nothing may close. */
  isBusy: boolean;
  form: RequestForm;
  /**
   * The form, the thread screen and the inbox are the live objects, read anew at each render.
   */
  thread: ThreadScreen;
  inbox: Inbox;
}

export interface PanelActions {
  submit(): void;
  openThread(id: string): void;
  openFile(id: string): void;
  filter(chosen: ThreadFilter): void;
  begin(): void;
  back(): void;
  close(): void;
  /**
   * Follows the dialog's close event, while `close` above is only the wish to close it.
   */
  closed(): void;
  focused(event: Event): void;
}

export function panelView(state: PanelState, actions: PanelActions): TemplateResult {
  const { screen, inbox, isBusy } = state;
  const { title, sub } = heading(state);
  // Holds the dialog open while busy. It is tied to the Escape key as well as to `cancel`, since
  // browsers do not let each `cancel` event be prevented.
  const hold = (event: Event) => isBusy && event.preventDefault();
  // A press whose target is the dialog itself fell on the backdrop or on bare padding, not on a
  // control, and closes the panel. A paste is taken over only when a file was really handed on, so
  // text still lands in its field, and a picture already attached is not replaced by pasting.
  return html`<dialog
    id="fb-panel"
    class="drawer"
    aria-labelledby="fb-heading"
    @focusin=${actions.focused}
    @keydown=${(event: KeyboardEvent) => event.key === 'Escape' && hold(event)}
    @cancel=${hold}
    @close=${actions.closed}
    @pointerdown=${(event: Event) => event.target === event.currentTarget && actions.close()}
    @dragover=${mark(true)}
    @dragleave=${mark(false)}
    @drop=${(event: DragEvent) => {
      mark(false)(event);
      take(attachmentOf(state), event.dataTransfer);
    }}
    @paste=${(event: ClipboardEvent) => {
      const attachment = attachmentOf(state);
      if (attachment?.picture || !take(attachment, event.clipboardData)) return;
      event.preventDefault();
    }}
  >
    <header class="dialog-head">
      ${
        screen !== 'list' && inbox.list?.threads.length
          ? html`<button type="button" id="fb-back" class="quiet" ?disabled=${isBusy} @click=${actions.back}>
              ${icon('back')}كل الطلبات
            </button>`
          : nothing
      }
      <div class="sp-heading">
        <h2 id="fb-heading">${title}</h2>
        <p id="fb-sub" ?hidden=${!sub}>${sub}</p>
      </div>
      <button
        type="button"
        id="fb-close"
        class="quiet only-icon"
        aria-label="إغلاق"
        ?disabled=${isBusy}
        @click=${actions.close}
      >${icon('close')}</button>
    </header>
    ${content(state, actions)}
  </dialog>`;
}

function heading({ screen, inbox }: PanelState): { title: string; sub: string } {
  if (screen === 'thread') return { title: 'طلب الدعم', sub: '' };
  // Without a list the list screen falls through to the form's heading, and content() does the
  // same, so the two agree.
  if (screen === 'list' && inbox.list) return listHeading(inbox.list);
  return { title: 'طلب دعم جديد', sub: 'بيوصل لفريق كورفالين، والرد بيجيلك هنا وعلى إيميلك.' };
}

function content({ screen, filter, system, form, thread, inbox }: PanelState, actions: PanelActions) {
  if (screen === 'thread') return html`${threadView(thread, actions)}${composerView(thread)}`;
  if (screen === 'list' && inbox.list)
    return html`${listView(inbox.list, filter, actions)}
      <footer class="dialog-foot">${listFoot(inbox.list, actions.begin)}</footer>`;
  return html`${requestFormView(form, system, actions.submit)}
    <footer class="dialog-foot">${requestFormFoot(form, actions.close)}</footer>`;
}

/** Where a dropped or pasted picture goes; nowhere on the list. */
function attachmentOf({ screen, form, thread, isBusy }: PanelState): Attachment | undefined {
  if (isBusy || screen === 'list') return undefined;
  // A thread may have no composer, and then the picture goes nowhere.
  return screen === 'form' ? form.attachment : thread.shown.composer?.attachment;
}

/** The browser's own way with a dropped file would be to open it in place of the page. */
function mark(isOver: boolean) {
  return (event: DragEvent) => {
    // On `dragover` this is also what lets a `drop` event come at all.
    event.preventDefault();
    // `dragleave` also bubbles up from children, so the mark may drop for a moment until the next
    // `dragover` sets it again.
    (event.currentTarget as HTMLElement).toggleAttribute('data-over', isOver);
  };
}

/**
 * Says whether there was a file and a place for it, not whether the picture turned out well. Of
 * several files only the first is used.
 */
function take(attachment: Attachment | undefined, given: DataTransfer | null): boolean {
  const file = given?.files[0];
  if (!attachment || !file) return false;
  void attachment.takeFile(file);
  return true;
}
