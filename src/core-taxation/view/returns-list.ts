/*
 * Draws the tab of returns: a bar to choose the tax and the year, a summary of the rows that
 * match, and the table or a hint when there are none. The chosen tax lives in the shared filters
 * object and needs a repaint after a change, whereas the year goes through the work object as a
 * period. On each drawing both choices are checked against the rows that exist before anything is
 * filtered. Summary and table then get the same rows, so their figures agree.
 */
import { choice } from '../../accounting/view/parts/choice';
import { money } from '../../accounting/view/parts/money';
import type { Work } from '../../accounting/view/work';
import { type Fact, facts } from '../../shared/view/facts';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { compareText } from '../../tax-engine/reading';
import { sumOf } from '../position/accounts';
import { annualSummary, isStub, vatSummary } from '../position/form-summaries';
import type { SapPeriodRow } from '../position/period-matrix';
import type { SapSnapshot } from '../position/snapshot';
import { filters } from './filters';
import type { Position } from './position-of';
import { groupChoices, isOfGroup } from './returns-groups';
import { returnsTable } from './returns-table';
import { latestProgress } from './sync-progress';

/** Every return with the figures that were filed, of one tax or of all. */
export function returnsList(work: Work, { snapshot, year }: Position): TemplateResult {
  const groups = groupChoices(snapshot, year);
  // The stored choice outlives the data it was made on; a group that is no longer offered falls
  // back to all taxes instead of an empty list.
  const group = filters.group in groups ? filters.group : 'all';
  const ofGroup = snapshot.periodMatrix.filter((row) => isOfGroup(row, group));
  // Newest year first. The years come from all rows of the group, not from the chosen year, so the
  // other years stay within reach.
  const years = [...new Set(ofGroup.map((row) => row.year))].sort((a, b) => compareText(b, a));
  // A tax without returns in the chosen year shows those that it has.
  const shownYear = years.includes(year) ? year : 'all';
  // The group was applied above, so only the year is left; 'all' lets every row of the group
  // through.
  const rows = ofGroup.filter((row) => shownYear === 'all' || row.year === shownYear);
  return html`<div id="acc-sap-sub-returns">
    <div class="acc-bar">
      ${choice({
        ...{ id: 'acc-sap-cat-pills', label: 'نوع الضريبة', data: 'group', options: groups, chosen: group },
        choose: (key) => {
          filters.group = key;
          work.repaint();
        },
      })}
      ${
        years.length > 1
          ? choice({
              ...{ id: 'acc-sap-year-pills', label: 'السنة', data: 'year' },
              chosen: shownYear === 'all' ? 'all' : `y${shownYear}`,
              options: Object.fromEntries([
                ['all', 'كل السنوات'],
                // A key that reads as a number would come first.
                ...years.map((key) => [`y${key}`, key]),
              ]),
              choose: (key) => work.choosePeriod(`sapyear:${key.replace('y', '')}`),
            })
          : nothing
      }
    </div>
    ${rows.length > 0 ? facts(totals(snapshot, rows, group), 'acc-sap-returns-summary') : nothing}
    <div id="acc-sap-returns-table">${
      rows.length > 0
        ? returnsTable(work, snapshot, rows, group)
        : html`<p class="cx-hint">لا توجد إقرارات مطابقة للتصفية المختارة.</p>`
    }</div>
  </div>`;
}

/** What the rows come to. Returns without figures are counted, never taken for 0. */
function totals(snapshot: SapSnapshot, rows: readonly SapPeriodRow[], group: string): Fact[] {
  // A row whose bundle has no summary drops out here, so this list can be shorter than the rows
  // and is not parallel to them.
  const summaries = rows.flatMap(({ bundleId }) => snapshot.formSummaries[bundleId] ?? []);
  // Tells how many rows the sums rest on. With 12 rows and 9 read it adds that 9 have figures, or,
  // while a reading runs, that the rest is on its way; with 12 of 12 it adds nothing.
  const lacking = (read: number) => {
    if (read === rows.length) return '';
    return latestProgress()?.running ? ' (جاري استكمال الباقي…)' : ` (منها ${read} بالأرقام)`;
  };
  // Only summaries that vatSummary can read enter the sums, and their number is what the first
  // line compares with the rows.
  if (group === 'vat10') {
    const vat = summaries.flatMap((summary) => vatSummary(summary) ?? []);
    return [
      ['الفترات المعروضة', `${rows.length}${lacking(vat.length)}`],
      ['إجمالي المبيعات المسجلة', money(sumOf(vat, ({ salesTotal }) => salesTotal))],
      ['إجمالي ضريبة المخرجات', money(sumOf(vat, ({ outputVat }) => outputVat))],
      ['إجمالي ضريبة المدخلات', money(sumOf(vat, ({ inputVat }) => inputVat))],
      ['إجمالي الصافي واجب السداد', money(sumOf(vat, ({ netPayable }) => netPayable))],
    ];
  }
  if (group === 'annual') {
    const annual = summaries.flatMap((summary) => annualSummary(summary) ?? []);
    return [
      ['عدد السنوات', `${rows.length}${lacking(annual.length)}`],
      ['إجمالي الإيرادات', money(sumOf(annual, ({ grossRevenue }) => grossRevenue))],
      ['إجمالي صافي الربح', money(sumOf(annual, ({ netProfit }) => netProfit))],
      ['إجمالي ضريبة الدخل', money(sumOf(annual, ({ netPayable }) => netPayable))],
      ['المساهمة التكافلية 2.5‰', money(sumOf(annual, (summary) => summary.solidarityContribution))],
    ];
  }
  // Whatever is not filed counts as open, drafts and overdue returns alike: 10 rows with 7 filed
  // give 3.
  const filed = rows.filter(({ state }) => state === 'filed').length;
  // A stub has a summary but no figures, so it does not count as read.
  const read = summaries.filter((summary) => !isStub(summary)).length;
  return [
    ['إجمالي الفترات', rows.length],
    ['مغلق ومقدَّم ✓', filed],
    ['مفتوح / متأخر', rows.length - filed],
    ['إقرارات محلَّلة بالأرقام', `${read} من ${filed}`],
  ];
}
