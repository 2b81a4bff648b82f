/*
 * Draws the list of support threads and the foot below it as templates, and keeps no state of its
 * own. The chosen filter and the handlers come in as arguments, so a click only calls back, and
 * its effect shows when the caller renders again. Rows come from the filtered threads, while the
 * counts on the filter buttons are taken from the whole list.
 */
import { icon } from '../../shared/view/icon';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { relativeWhen } from '../thread/dates';
import { listFilter, listHeading, type ThreadFilter } from '../thread/list';
import type { SupportList, SupportThread } from '../thread/thread';
import { SAFE } from './safe-line';
import { chip } from './state-chip';

/**
 * The keys also end the ids of the buttons and of their counts.
 */
const FILTERS = [
  ['all', 'الكل'],
  ['open', 'مفتوحة'],
  ['closed', 'مقفولة'],
] as const;

interface ListActions {
  filter(chosen: ThreadFilter): void;
  openThread(id: string): void;
}

/** Every request of the owner, or of his company: what is open stands first. */
export function listView(
  list: SupportList,
  chosen: ThreadFilter,
  { filter, openThread }: ListActions,
): TemplateResult {
  const { threads } = list;
  const rows = listFilter(threads, chosen);
  // The second filtering puts open threads first whatever order the list came in. A thread that
  // neither filter lets through would get no row.
  const inOrder = [...listFilter(rows, 'open'), ...listFilter(rows, 'closed')];
  return html`<div id="fb-view-list" class="dialog-body">
    ${
      listHeading(list).info
        ? html`<p id="fb-list-note" class="note">إنت صاحب الشركة، فبتشوف طلبات كل الأعضاء وتقدر تردّ عليها.</p>`
        : nothing
    }
    <div class="segments" role="group" aria-label="تصفية الطلبات">
      ${FILTERS.map(
        ([key, text]) => html`<button
          type="button"
          id="fb-filter-${key}"
          aria-pressed=${key === chosen}
          @click=${() => filter(key)}
        >${text} <bdi id="fb-fc-${key}">${listFilter(threads, key).length}</bdi></button>`,
      )}
    </div>
    ${
      inOrder.length
        ? html`<div id="fb-rows">${inOrder.map((thread) => row(thread, openThread))}</div>`
        : html`<p id="fb-list-empty" class="note">مفيش طلبات هنا.</p>`
    }
  </div>`;
}

function row(
  { id, title, state, updatedAt, unread, mine, requesterEmail }: SupportThread,
  open: (id: string) => void,
): TemplateResult {
  // The age is worked out at each render, so it grows older only with a repaint. The address
  // stands only on requests of others.
  return html`<button type="button" class=${unread ? 'sp-row is-unread' : 'sp-row'} @click=${() => open(id)}>
    <span class="sp-row-top"><span class="sp-row-title" dir="auto">${title}</span>${chip(state)}</span>
    <span class="sp-row-sub">
      <span class="sp-row-when">${relativeWhen(updatedAt, Date.now())}</span>
      ${mine ? nothing : html`<bdi class="sp-row-who">${requesterEmail}</bdi>`}
    </span>
  </button>`;
}

export function listFoot(list: SupportList, begin: () => void): TemplateResult {
  // focusStart() looks for `autofocus`, so the keyboard begins here on the list screen.
  return html`<button type="button" id="fb-new-request" class="primary" autofocus @click=${begin}>
      ${icon('plus')}${listHeading(list).newLabel}
    </button>
    ${SAFE}`;
}
