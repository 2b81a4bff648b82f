/*
 * Turns a thread and its messages into chat bubbles with day headings between them. The days are
 * worked out for all messages first, because a heading depends on what came before it. Each bubble
 * is then drawn by who wrote it, and a click on a file only hands its id to the caller.
 */
import { icon } from '../../shared/view/icon';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { formatBytes } from '../capture/picture-file';
import { formatDay, formatStamp } from '../thread/dates';
import type { SupportAttachment, SupportMessage, SupportThread, SupportThreadDetail } from '../thread/thread';

/** What was said, under the day on which it was; a closed request ends with who closed it. */
export function messagesView({ thread, messages }: SupportThreadDetail, openFile: (id: string) => void) {
  const days = messages.map(({ createdAt }) => formatDay(createdAt));
  // A message without a readable day gets no heading and does not break the run. Days Mon, '',
  // Mon, Tue give headings at the first and the last only.
  const isNewDay = (day: string, index: number) => day && day !== days.slice(0, index).findLast(Boolean);
  const closedOn = formatDay(thread.updatedAt);
  return html`${messages.map((message, index) => {
    const day = days[index]!;
    return html`${isNewDay(day, index) ? html`<p class="sp-day">${day}</p>` : nothing}${bubble(message, thread, openFile)}`;
  })}${
    thread.state === 'closed'
      ? html`<p class="sp-sys">الدعم قفل الطلب${closedOn && ` · ${closedOn}`}</p>`
      : nothing
  }`;
}

function bubble(
  message: SupportMessage,
  thread: SupportThread,
  openFile: (id: string) => void,
): TemplateResult {
  const { author, mine, body, files, createdAt } = message;
  // Staff is checked first, so `mine` matters only between the owner and other members.
  const kind = author === 'staff' ? 'staff' : mine ? 'me' : 'other';
  const stamp = formatStamp(createdAt);
  // A message without an address of its own falls back to that of the thread's requester.
  return html`<div class="sp-msg sp-msg-${kind}">
    ${head(kind, message.authorEmail || thread.requesterEmail)}
    <div class="sp-msg-body" dir="auto">${body}</div>
    ${files.map((file) => fileButton(file, openFile))}
    <small class="sp-msg-time">${kind === 'me' ? ['إنت', stamp].filter(Boolean).join(' · ') : stamp}</small>
  </div>`;
}

function head(kind: 'staff' | 'me' | 'other', email: string): TemplateResult | typeof nothing {
  if (kind === 'me') return nothing;
  return html`<div class="sp-msg-head">${
    kind === 'staff'
      ? html`<span class="brand-mark">${icon('check')}</span>دعم كورفالين`
      : html`<bdi>${email || 'إنت'}</bdi>`
  }</div>`;
}

/**
 * A file without an id cannot be asked for, so its button is disabled; a size of zero is left out.
 */
function fileButton({ id, name, bytes }: SupportAttachment, openFile: (id: string) => void): TemplateResult {
  return html`<button type="button" class="sp-file" ?disabled=${!id} @click=${() => openFile(id)}>
    ${icon('image')}<span><bdi dir="ltr">${name}</bdi>${bytes ? ` · ${formatBytes(bytes)}` : ''}</span>
  </button>`;
}
