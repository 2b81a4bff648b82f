/*
 * Draws the company's portal rows as a list with filter buttons and a limit that grows on request.
 * The filter and the limit live in the closure of createPortalCodes, so they outlast a single
 * drawing; the returned function reads them each time, and a press changes them and then calls
 * state.paint. The rows themselves are passed in at each drawing and not kept.
 */
import { cardHead } from '../../../shared/view/card';
import { pill } from '../../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import type { PortalRow, PortalRowKind } from '../../portal-rows';
import type { CodesState } from './codes-state';

/**
 * The buttons appear in this order. "all" is no kind of row; the filter below treats it apart.
 */
const FILTERS: readonly [PortalRowKind | 'all', string][] = [
  ['all', 'الكل'],
  ['approved', 'معتمد ✓'],
  ['pending', 'بانتظار الموافقة ⏳'],
  ['rejected', 'مرفوض ✕'],
];
/** How many more a press shows. */
const STEP = 100;

/** Every code and request of the company on the portal. */
export function createPortalCodes(state: CodesState, readButton: () => TemplateResult) {
  let filter: PortalRowKind | 'all' = 'all';
  let limit = STEP;
  const showMore = () => {
    // With 250 matching rows the list shows 100, then 200, then all; at a limit of 300 the button
    // is gone.
    limit += STEP;
    state.paint();
  };

  return (rows: readonly PortalRow[]): TemplateResult => {
    // Filtered before it is cut to the limit, so the limit and the "100 of 250" on the button
    // count matching rows only. Choosing a filter sets the limit back to one step.
    const shown = rows.filter(({ kind }) => filter === 'all' || kind === filter);
    return html`<section class="card" aria-labelledby="cx-pcodes-title">
      ${cardHead({
        title: html`<span id="cx-pcodes-title">أكوادك وطلباتك على بوابة الفاتورة الإلكترونية</span>`,
        note: 'كل كود بتبعته بيظهر هنا بحالته، وأول ما الضرائب توافق أو ترفض بيوصلك إشعار تلقائي.',
        actions: readButton(),
      })}
      <div class="card-body codes-stack">
        <div id="cx-pstatus-filters" class="segments" role="group" aria-label="حالة الأكواد">
          ${FILTERS.map(
            ([key, text]) => html`<button
              type="button"
              class="cx-chip"
              data-pfilter=${key}
              aria-pressed=${key === filter}
              @click=${() => {
                filter = key;
                limit = STEP;
                state.paint();
              }}
            >${text}</button>`,
          )}
        </div>
        ${
          shown.length
            ? html`<ul id="cx-portal-codes-list" class="codes-rows">${shown.slice(0, limit).map(portalRow)}</ul>
                ${
                  shown.length > limit
                    ? html`<button type="button" class="small" @click=${showMore}>اعرض كمان (<bdi>${limit} من ${shown.length}</bdi>)</button>`
                    : nothing
                }`
            : html`<p id="cx-portal-codes-list" class="codes-none">
                ${
                  rows.length
                    ? 'مفيش أكواد في التصفية دي.'
                    : 'مفيش أكواد مسجلة أو مرسلة لسه. اختار من تبويب «1. إضافة سريعة حسب نشاطك» أو اضغط «تحديث الحالة الآن».'
                }
              </p>`
        }
      </div>
    </section>`;
  };
}

/**
 * The wording and colour of the status come ready with the row; nothing is derived from its kind
 * here.
 */
function portalRow({ code, name, text, tone }: PortalRow): TemplateResult {
  return html`<li>
    <bdi class="codes-number" dir="ltr">${code}</bdi>
    <span>${name}</span>
    ${pill(text, tone)}
  </li>`;
}
