/*
 * Renders a status line from the workspace's books and sync progress, with no state of its own.
 */
import { KEY_ARCHIVE_SYNC_PROGRESS } from '../../../archive/records';
import { html, type TemplateResult } from '../../../shared/view/render';
import { syncAgeText } from '../../sync-texts';
import { workspace } from '../workspace';
import { scheduleLine } from './schedule';

/** How fresh the books are, under the company's name. */
export function syncLine(): TemplateResult {
  const { books, common } = workspace;
  const { running, percent = 0 } = common[KEY_ARCHIVE_SYNC_PROGRESS] ?? {};
  const documents = books?.outline.documents ?? 0;
  // A running sync outranks what is stored. Books without documents get the warning dot, though
  // their text still comes from syncAgeText, with a count of 0.
  const [state, tone] = running ? ['is-busy', 'ready'] : documents ? ['', 'ok'] : ['is-warn', 'wait'];
  const text = running
    ? `جاري السحب (${percent}%)…`
    : books
      ? syncAgeText(books.syncedAt, documents)
      : 'جاهز للسحب';
  return html`<div class="acc-sync-line">
    <span id="acc-sb-sync-dot" class="acc-sb-sync-dot dot ${state}" data-tone=${tone} aria-hidden="true"></span>
    <span id="acc-sb-sync-text">${text}</span>
    <small id="acc-sb-autosync-sub">${scheduleLine()}</small>
  </div>`;
}
