/*
 * Draws the home page card about item codes at the tax authority and keeps it current. Stored
 * requests and events are turned into one news value, and each change of them repaints the card.
 * The refresh button adds a busy flag on top; what it brings in reaches the card through the
 * stored records, not through the reply.
 */
import { cardHead } from '../../shared/view/card';
import { follow } from '../../shared/view/follow';
import { keepFocus } from '../../shared/view/keep-focus';
import { pill } from '../../shared/view/pill';
import { html, nothing, show, type TemplateResult } from '../../shared/view/render';
import { send } from '../../shared/view/send';
import { type ItemCodeNews, itemCodeNews, ROW_PILLS } from '../item-code-news';
import { KEY_CODE_EVENTS, KEY_CODE_REQUESTS } from '../requests/records';
import './item-code-news.css';

/** Item codes that wait for the tax authority, and what it decided since the owner last looked. */
export function install(page: Document): boolean {
  const region = page.getElementById('home-pending-codes');
  if (!region) return false;
  // Stays null until the stored records have first been read, and null is what gets shown until
  // then.
  let news: ItemCodeNews | null = null;
  let refreshing = false;

  const paint = () => show(region, news && card(news, refreshing, refresh));
  // The button is taken from the event in the parameter list, before the first await, because the
  // browser resets currentTarget to null once the event has been dispatched.
  const refresh = async ({ currentTarget }: Event) => {
    refreshing = true;
    paint();
    await send('portal-code-list', { openIfNeeded: true });
    refreshing = false;
    paint();
    // Comes after the second paint, when the button is enabled again; a disabled button can't take
    // focus.
    keepFocus(currentTarget as Element);
  };
  follow([KEY_CODE_REQUESTS, KEY_CODE_EVENTS], (stored) => {
    news = itemCodeNews(stored[KEY_CODE_REQUESTS], stored[KEY_CODE_EVENTS]);
    paint();
  });
  return true;
}

/**
 * With decisions to show, the list starts open and the dismiss button appears; without them the
 * list is folded.
 */
function card(news: ItemCodeNews, refreshing: boolean, refresh: (event: Event) => unknown): TemplateResult {
  return html`${cardHead({
    title: 'حالة أكواد الأصناف على بوابة الفاتورة الإلكترونية',
    state: html`<span id="home-codes-pill" class="pill" data-tone=${news.pill.tone}>${news.pill.text}</span>`,
    actions: html`<button type="button" id="home-codes-refresh" ?disabled=${refreshing} @click=${refresh}>
          تحديث الحالة
        </button>
        ${
          news.hasDecisions
            ? html`<button
                type="button"
                id="home-codes-dismiss"
                class="quiet"
                @click=${() => send('portal-code-events-clear')}
              >فهمت، إخفاء</button>`
            : nothing
        }`,
  })}
    <details class="code-news" ?open=${news.hasDecisions}>
      <summary>الأكواد (${news.rows.length})</summary>
      <ul id="home-codes-list">
      ${news.rows.map(
        ({ state, name, reason, code }) => html`<li data-state=${state}>
          <span>${name}${reason ? ` — ${reason}` : ''}</span>
          <bdi>${code}</bdi>
          ${pill(ROW_PILLS[state].text, ROW_PILLS[state].tone)}
        </li>`,
      )}
      </ul>
    </details>`;
}
