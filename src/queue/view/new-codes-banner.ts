import { loadOfficialData } from '../../documents/catalog/load';
import type { PortalCodesState } from '../../item-codes/requests/records';
import { pill } from '../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { sortItems } from '../item';
import { type NewItemCode, newItemCodes } from '../new-item-codes';
import type { QueueItem } from '../records';
import { SHOW_MAX } from '../table';
import { createNewCodesReview } from './new-codes-review';

const LISTED = 8;

/** Tells of items that came without an item code, and leads to their registration. */
export function createNewCodesBanner(paint: () => void) {
  const review = createNewCodesReview(paint);
  let seen: readonly unknown[] = [];
  let classified: Promise<void> | undefined;
  let entries: readonly NewItemCode[] = [];

  /** The whole product classification is read only for items that need a place in it. */
  const classify = async () => {
    await loadOfficialData();
    seen = [];
    paint();
  };
  const register = async () => {
    await classified;
    review.open(entries);
  };

  return {
    template(items: Record<string, QueueItem>, asked: PortalCodesState | undefined): TemplateResult {
      // Looking for the closest classification takes its time: only new invoices are worth it.
      if (items !== seen[0] || asked !== seen[1])
        entries = newItemCodes(sortItems(items).slice(0, SHOW_MAX), asked);
      seen = [items, asked];
      if (entries.length) classified ??= classify();
      return html`${entries.length ? face(entries, register) : nothing}${review.template()}`;
    },
  };
}

function face(entries: readonly NewItemCode[], register: () => unknown): TemplateResult {
  const more = entries.length - LISTED;
  return html`<section id="unmapped-auto-banner" class="queue-note" aria-label="أصناف جديدة">
    <div class="queue-note-text">
      <h3>
        <span id="unmapped-auto-title">${entries.length === 1 ? 'وصل صنف جديد بدون كود ضريبي' : `وصلت أصناف جديدة بدون كود ضريبي: ${entries.length}`}</span>${pill('محتاج إضافة', 'wait')}
      </h3>
      <ul id="unmapped-auto-list">
        ${entries.slice(0, LISTED).map(({ name_ar }) => html`<li dir="auto">${name_ar}</li>`)}
        ${more > 0 ? html`<li>و${more} كمان</li>` : nothing}
      </ul>
    </div>
    <button type="button" id="unmapped-auto-register" @click=${register}>
      سجّلهم على البوابة وعلّق الفواتير لحين الموافقة
    </button>
  </section>`;
}
