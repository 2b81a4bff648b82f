/*
 * Draws one support thread from the screen's `shown` state: a body with banner, heading, messages
 * and note, and a separate footer for the reply. Nothing is stored here: typing and sending go to
 * the composer, opening a thread or file to the given actions. A reply that failed is told of in
 * one of two places: beside the text box if the text or picture is at fault, otherwise in the
 * banner.
 */
import { icon } from '../../shared/view/icon';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { REPLY, validateReply } from '../request/form';
import { metaLine } from '../thread/list';
import { threadModel } from '../thread/model';
import type { SupportThreadDetail } from '../thread/thread';
import type { Composer } from './composer';
import { messagesView } from './messages-view';
import { type Notice, notice } from './notice';
import { fileInput, openFilePicker, pictureCard } from './picture-card';
import { chip } from './state-chip';
import type { ThreadScreen } from './thread-screen';

interface ThreadViewActions {
  openThread(id: string): void;
  openFile(id: string): void;
}

/** One request and what was said of it. */
export function threadView({ shown }: ThreadScreen, actions: ThreadViewActions): TemplateResult {
  const { detail, banner, composer } = shown;
  // A notice from the screen goes before a refused reply. Until the detail is read, only the
  // loading line stands here, and a failure kept by a composer isn't shown.
  return html`<div id="fb-view-thread" class="dialog-body">
    ${notice('fb-t-banner', banner ?? (detail && refusal(composer, actions.openThread)))}
    ${detail ? talk(detail, actions) : html`<p id="fb-t-loading" class="note" role="status">بنحمّل الطلب…</p>`}
  </div>`;
}

function talk(detail: SupportThreadDetail, { openFile }: ThreadViewActions): TemplateResult {
  const { thread } = detail;
  const { note } = threadModel(thread, detail);
  // The dot goes before each part but the first, and `bdi` keeps a part's writing direction from
  // reordering its neighbours.
  return html`<div class="sp-head">
      <div class="row"><span id="fb-t-state">${chip(thread.state)}</span><bdi dir="ltr" id="fb-t-ref">${thread.ref}</bdi></div>
      <h3 id="fb-t-title" tabindex="-1" autofocus dir="auto">${thread.title}</h3>
      <p id="fb-t-meta" class="note">
        ${metaLine(thread).map((part, index) => html`${index ? ' · ' : ''}<bdi>${part}</bdi>`)}
      </p>
    </div>
    <div id="fb-t-messages">${messagesView(detail, openFile)}</div>
    ${
      note
        ? html`<div id="fb-t-note" class="sp-note is-${note.kind}">
            <strong id="fb-t-note-title">${note.title}</strong>
            <p id="fb-t-note-text">${note.text}</p>
          </div>`
        : nothing
    }`;
}

/** Why a reply came to nothing, where it doesn't concern the text itself. */
function refusal(composer: Composer | null, openThread: (id: string) => void): Notice | null {
  const failure = composer?.failure;
  // `composerView` shows these two beside the text box.
  if (!failure || failure.kind === 'field' || failure.kind === 'image') return null;
  const other = failure.kind === 'open-thread' && failure.thread;
  if (!other) return failure;
  // The failure's own text stays, and a button is added that leads to the thread already open.
  return { ...failure, action: { label: 'افتح الطلب المفتوح', act: () => openThread(other.id) } };
}

/** Where the owner answers, when it is his turn. */
export function composerView({ shown }: ThreadScreen): TemplateResult | typeof nothing {
  const { detail, composer } = shown;
  // Both are needed: while another thread loads, the composer of the former one still exists, but
  // without a detail there is no offer, so its text can't appear under the wrong thread.
  const offer = detail && threadModel(detail.thread, detail).composer;
  if (!offer || !composer) return nothing;
  const { text, sending, failure, attachment } = composer;
  const ownFault = failure?.kind === 'field' || failure?.kind === 'image' ? failure.text : '';
  // Sending goes first, then a retry after a lost connection; otherwise the model names the
  // button.
  const label = sending ? 'بيتبعت…' : failure?.kind === 'offline' ? 'جرّب تاني' : offer.sendLabel;
  // `.value` sets the live property, so the box also follows the composer after the owner has
  // typed in it. An empty `ownFault` gives way to the attachment's problem.
  return html`<footer id="fb-t-composer" class="dialog-foot">
    <textarea
      id="fb-r-input"
      rows="3"
      maxlength=${REPLY.max}
      aria-label="ردّك"
      aria-describedby="fb-r-error"
      placeholder=${offer.placeholder}
      .value=${text}
      ?disabled=${sending}
      @input=${({ target }: Event) => composer.write((target as HTMLTextAreaElement).value)}
    ></textarea>
    <p id="fb-r-error" class="note" data-tone="bad" role="alert">${ownFault || attachment.problem}</p>
    ${pictureCard(attachment, 'fb-r', sending)}
    <button
      type="button"
      id="fb-r-send"
      class="primary"
      ?disabled=${sending || attachment.working || !validateReply(text).ok}
      @click=${composer.submit}
    >${label}</button>
    <button
      type="button"
      id="fb-r-attach"
      class="quiet"
      ?disabled=${sending || attachment.working}
      @click=${() => openFilePicker('fb-r-file')}
    >${icon('image')}صورة</button>
    ${fileInput('fb-r-file', attachment)}
    <p id="fb-r-foot" class="note">${offer.foot}</p>
  </footer>`;
}
