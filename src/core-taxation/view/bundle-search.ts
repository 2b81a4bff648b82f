/*
 * Draws a folded box in which the portal's forms are searched and opened or downloaded. The search
 * text is kept in the shared `filters` object; each key press stores it and repaints, and the list
 * is filtered anew from the snapshot. Only the first matches become table rows, with a hint when
 * there are more.
 */
import { party, table } from '../../accounting/view/parts/table';
import type { Work } from '../../accounting/view/work';
import { ltr } from '../../shared/view/ltr';
import { pill, type Tone } from '../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import type { SapBundle } from '../position/bundles';
import type { SapSnapshot } from '../position/snapshot';
import { documentButton } from './document-button';
import { filters } from './filters';

/**
 * Limits the rows, not the search: with 400 matches, 150 are drawn and the hint names both
 * numbers.
 */
const MOST_BUNDLES = 150;
const TONES: Record<SapBundle['statusTone'], Tone> = { bad: 'bad', warn: 'wait', ok: 'ok', ready: 'ready' };

/** For accountants: every form that the portal has, by any part of it. */
export function bundleSearch(work: Work, { bundles }: SapSnapshot): TemplateResult {
  // An empty search matches every bundle, since any text includes the empty one.
  const wanted = filters.search.trim().toLowerCase();
  // The fields are joined by spaces into one text, so a phrase may run from the end of the form's
  // name into its period.
  const found = bundles.filter(({ bundleId, formTypeId, formName, periodLabelAr, statusLabelAr }) =>
    [bundleId, formTypeId, formName, periodLabelAr, statusLabelAr].join(' ').toLowerCase().includes(wanted),
  );
  const search = ({ currentTarget }: Event) => {
    filters.search = (currentTarget as HTMLInputElement).value;
    work.repaint();
  };
  return html`<details id="acc-sap-advanced-box">
    <summary>أدوات متقدمة للمحاسب: البحث برقم الحزمة وعرض كل نماذج ساب المسجلة</summary>
    <div class="acc-bar"><input
      type="search"
      id="acc-sap-bundle-search"
      aria-label="بحث في نماذج ساب"
      placeholder="ابحث برقم الحزمة أو نوع الإقرار أو الفترة أو الحالة…"
      .value=${filters.search}
      @input=${search}
    /></div>
    <div id="acc-sap-bundles-table">${
      found.length > 0
        ? bundleTable(work, found.slice(0, MOST_BUNDLES))
        : html`<p class="cx-hint">لا توجد حزم مطابقة للبحث.</p>`
    }${
      found.length > MOST_BUNDLES
        ? html`<p class="cx-hint">يظهر أول ${MOST_BUNDLES} من ${found.length}. اكتب في البحث لتضييق القائمة.</p>`
        : nothing
    }</div>
  </details>`;
}

function bundleTable(work: Work, bundles: readonly SapBundle[]): TemplateResult {
  // Each bundle object is given its position, 0 to 149 at most, as its key. The key belongs to the
  // place in the list and not to the form, so a row's element is refilled when the matches change.
  const places = new Map(bundles.map((bundle, place) => [bundle, place]));
  return table<SapBundle>({
    entries: bundles,
    // Every key press changes most rows: filling those that stand is quicker than making others.
    keyOf: (bundle) => places.get(bundle),
    columns: [
      { title: 'رقم الحزمة', cell: 'id', value: ({ bundleId }) => ltr(bundleId || '—') },
      { title: 'النموذج', cell: 'name', value: ({ formName, formTypeId }) => party(formName || formTypeId) },
      {
        title: 'الفترة',
        cell: 'text',
        value: ({ periodLabelAr, periodId }) => periodLabelAr || periodId || '—',
      },
      { title: 'التاريخ', cell: 'date', value: ({ effectiveDate }) => ltr(effectiveDate || '—') },
      {
        title: 'الحالة',
        cell: 'state',
        value: ({ statusLabelAr, statusId, statusTone }) =>
          pill(statusLabelAr || statusId, TONES[statusTone]),
      },
      {
        title: 'إجراء',
        cell: 'acts',
        // Without a bundle number the portal can't be asked for the form, so there are no buttons.
        // The bundle itself goes along because its type, period and name are sent with the
        // request.
        value: (bundle) =>
          bundle.bundleId
            ? html`${documentButton(work, 'عرض', { bundleId: bundle.bundleId, kind: 'form_detail' }, bundle)}
              ${documentButton(work, 'PDF', { bundleId: bundle.bundleId, kind: 'form_pdf' }, bundle)}`
            : '—',
      },
    ],
  });
}
