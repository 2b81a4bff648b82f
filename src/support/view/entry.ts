/*
 * Draws the way into support from stored records: the button with its count, the news of a fresh
 * answer, and a hint for those who have not dismissed it. freshAnswer decides whether there is
 * news, and entryView shows either that or the hint, not both. answerBanner tells the same news as
 * a banner. Nothing is stored here; clicks go to the actions that the caller passes in.
 */
import type { Stored } from '../../shared/storage';
import { banner } from '../../shared/view/banner';
import { icon } from '../../shared/view/icon';
import { html, type TemplateResult } from '../../shared/view/render';
import {
  isId,
  type KEY_FEEDBACK_HINT_SEEN,
  type KEY_SUPPORT,
  type KEY_SUPPORT_NOTICE_SEEN,
} from '../records';
import type { SupportThread } from '../thread/thread';

/**
 * Imported as types only, the keys serve to pick the records that this view may read.
 */
type EntryRecords = Stored<
  typeof KEY_SUPPORT | typeof KEY_SUPPORT_NOTICE_SEEN | typeof KEY_FEEDBACK_HINT_SEEN
>;

interface EntryActions {
  open(): void;
  openAnswer(): void;
  hideHint(): void;
}

const TITLE = 'رد جديد من الدعم';

/** The thread whose newest answer the owner has not looked at yet. */
export function freshAnswer(records: EntryRecords): string | null {
  // Before any summary is stored the record is missing, and the defaults make that read as no
  // answer.
  const { awaiting_user = 0, newest_thread_id, newest_staff_at } = records.quorvalen_support ?? {};
  // The seen mark is compared for equality, not order, so a different staff time counts as new
  // again while answers still wait.
  const isNew = awaiting_user > 0 && newest_staff_at !== records.quorvalen_support_notice_seen;
  // Without a valid id there would be no thread to open, so the news is held back.
  return isNew && isId(newest_thread_id) ? newest_thread_id : null;
}

/** The way in, with the number of answers that wait; the newest of them is told of beside it. */
export function entryView(records: EntryRecords, isOpen: boolean, actions: EntryActions): TemplateResult {
  // The badge is hidden at 0 and shows 9+ from 10 on. It is hidden from screen readers, so the
  // button's label speaks of the answer instead.
  const count = Math.floor(records.quorvalen_support?.awaiting_user ?? 0);
  const isFresh = freshAnswer(records) !== null;
  // The hint's close button has no handler of its own: its click bubbles up to the box, where a
  // click anywhere hides the hint.
  return html`<button
      type="button"
      id="fb-open"
      class="quiet"
      aria-haspopup="dialog"
      aria-expanded=${isOpen}
      aria-controls="fb-panel"
      aria-label=${`طلب / مشكلة / اقتراح${count > 0 ? '، فيه رد جديد من الدعم' : ''}`}
      @click=${actions.open}
    >${icon('chat')}<span class="fb-long">طلب / مشكلة / اقتراح</span><span class="fb-short">الدعم</span></button>
    <span id="fb-badge" aria-hidden="true" ?hidden=${count <= 0}>${count > 9 ? '9+' : count}</span>
    <button type="button" id="fb-unread" class="fb-told" ?hidden=${!isFresh} @click=${actions.openAnswer}>
      ${icon('chat')}<strong>${TITLE}</strong><span>الرد وصل على طلبك. دوس هنا عشان تشوفه.</span>
    </button>
    <div
      id="fb-callout"
      class="fb-told"
      role="status"
      ?hidden=${isFresh || records.quorvalen_feedback_hint_seen === true}
      @click=${actions.hideHint}
    >
      <strong>جديد: ابعتلنا طلب أو مشكلة أو اقتراح</strong>
      <span>ومعاه صورة من الشاشة، والرد بيوصلك هنا وعلى إيميلك.</span>
      <button type="button" class="quiet only-icon small" aria-label="إخفاء">${icon('close')}</button>
    </div>`;
}

/** The same news where the window is too narrow for it beside the way in. */
export function answerBanner(thread: SupportThread | undefined, open: () => void): TemplateResult {
  // A thread that is not at hand, or has an empty title, gets the general sentence. The title sits
  // in a bdi element so that Latin text in it does not disturb the order of the Arabic around it.
  return banner({
    tone: 'ready',
    icon: 'chat',
    title: TITLE,
    text: html`<span id="fb-ub-text"
      >${thread?.title ? html`على طلبك «<bdi>${thread.title}</bdi>».` : 'الرد وصل على طلبك. دوس هنا عشان تشوفه.'}</span
    >`,
    actions: html`<button type="button" id="fb-ub-open" @click=${open}>افتح الطلب</button>`,
  });
}
