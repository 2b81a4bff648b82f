/*
 * Turns rows of the period matrix into a table whose columns depend on the tax. Each row is first
 * joined with the summary of its form, read once as VAT and once as an annual return, and the
 * columns then pick the reading that they need. VAT, annual and withholding returns have columns
 * of their own, payroll shares those of withholding, and any other choice gets one column that
 * sums up the key figures. The date of filing and the buttons for the documents follow in every
 * case.
 */
import { figure } from '../../accounting/view/parts/money';
import { type Column, table } from '../../accounting/view/parts/table';
import type { Work } from '../../accounting/view/work';
import { ltr } from '../../shared/view/ltr';
import { pill, type Tone } from '../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import {
  annualSummary,
  isStub,
  isUnread,
  otherSummary,
  type SapAnnualSummary,
  type SapFormSummary,
  type SapVat10Summary,
  vatSummary,
} from '../position/form-summaries';
import type { SapPeriodRow } from '../position/period-matrix';
import type { SapSnapshot } from '../position/snapshot';
import { documentButton } from './document-button';
import { latestProgress } from './sync-progress';

/**
 * A row together with the readings of its form. Each is undefined when there is no summary or it
 * is not of that kind, and the columns rely on this to tell a missing figure from 0.
 */
interface Row extends SapPeriodRow {
  summary: SapFormSummary | undefined;
  vat: SapVat10Summary | undefined;
  annual: SapAnnualSummary | undefined;
}

/** The returns of one tax, or of all, with the figures that were filed. */
export function returnsTable(
  work: Work,
  snapshot: SapSnapshot,
  rows: readonly SapPeriodRow[],
  group: string,
): TemplateResult {
  const bundles = new Map(snapshot.bundles.map((bundle) => [bundle.bundleId, bundle]));
  const actions: Column<Row> = {
    title: 'إجراء',
    cell: 'acts',
    // Without a bundle there is no document to ask for, so a dash takes the place of both buttons.
    value: ({ bundleId, formTypeId, formName, receiptDate }) => {
      if (!bundleId) return '—';
      // The bundle in the snapshot goes first; if it is not there, the row's own form and receipt
      // date describe the document.
      const known = bundles.get(bundleId) ?? { formTypeId, formName, receiptDate };
      return html`${documentButton(work, 'عرض', { bundleId, kind: 'form_detail' }, known)}
        ${documentButton(work, 'PDF', { bundleId, kind: 'form_pdf' }, known)}`;
    },
  };
  const filed: Column<Row> = {
    title: 'التقديم',
    cell: 'date',
    value: ({ receiptDate }) => ltr(receiptDate || '—'),
  };
  // A group without an entry in COLUMNS, such as 'stamp' or 'all', falls through to the general
  // columns.
  const columns = COLUMNS[group] ?? (group === 'payroll' ? COLUMNS.wht41! : ANY_TAX);
  return table<Row>({
    columns: [...columns, filed, actions],
    entries: rows.map((row) => {
      // May be undefined, for a return that has not been filed or not been read yet; the readers
      // of summaries are given it as it is.
      const summary = snapshot.formSummaries[row.bundleId];
      return { ...row, summary, vat: vatSummary(summary), annual: annualSummary(summary) };
    }),
    keyOf: ({ filingKey }) => filingKey,
  });
}

/**
 * Labels and tones by state; a state that is not listed here is shown as open, with the tone
 * 'wait'.
 */
const STATES: Record<string, [string, Tone]> = {
  filed: ['مقدَّم ✓', 'ok'],
  draft: ['مسودة', 'wait'],
  overdue: ['متأخر', 'bad'],
};

/**
 * This column and the two after it are constants that COLUMNS and ANY_TAX use while the module
 * loads, so they must stay above both.
 */
const period: Column<Row> = {
  title: 'الفترة',
  cell: 'own',
  value: ({ periodLabelAr, periodKey }) => periodLabelAr || periodKey,
};
const state: Column<Row> = {
  title: 'الحالة',
  cell: 'state',
  value: ({ state: name }) => pill(...(STATES[name] ?? ['مفتوح', 'wait'])),
};
const form: Column<Row> = {
  title: 'النموذج',
  cell: 'text',
  value: ({ shortLabelAr, formName }) => shortLabelAr || formName,
};

/** Why a return has no figures: they are never 0 because they are missing. */
function missing({ summary, state: name }: Row): string {
  // The unread case is asked first, so that a form whose reading failed is not passed off as a nil
  // return by the stub test below.
  if (isUnread(summary)) return 'لم تُقرأ';
  if (summary && isStub(summary)) return 'صفري / بدون جدول';
  // Only a filed return without any summary can still be waiting for the running reading; an open
  // one gets the dash even then.
  return !summary && name === 'filed' && latestProgress()?.running ? 'جاري القراءة…' : '—';
}

/** An amount; the first column of a row without figures says why there are none. */
function amounts<S>(
  summaryOf: (row: Row) => S | undefined,
  titles: Record<string, (summary: S) => unknown>,
): Column<Row>[] {
  // The columns keep the order in which the titles are written, and the last one is marked as the
  // sum, so a new title belongs before the total.
  return Object.entries(titles).map(([title, value], index, all) => ({
    title,
    cell: index === all.length - 1 ? 'amount sum' : 'amount',
    value: (row) => {
      // Undefined means that the row has no such reading. A summary whose amounts are 0 is still
      // an object and shows its zeros.
      const summary = summaryOf(row);
      if (summary) return value(summary);
      return index === 0 ? missing(row) : '—';
    },
  }));
}

/**
 * The net of a VAT return in one cell: an amount to pay wins over a credit. A net of 0 with a
 * credit of 500 reads as a credit of 500, and with no credit either it reads as plain 0.
 */
function balance({ netPayable, creditCarryForward }: SapVat10Summary): unknown {
  if (netPayable > 0) return html`سداد ${figure(netPayable)}`;
  return creditCarryForward > 0 ? html`دائن ${figure(creditCarryForward)}` : figure(0);
}

/**
 * Names the form and how the profit was found. With gross_margin_307 and a rate of 15 the middle
 * part is 15%; a method that is not in the table reads as accounts.
 */
function modelOf({ formCode, profitMethod, grossProfitRatePct, isAmended }: SapAnnualSummary): string {
  const methods: Record<string, string> = {
    gross_margin_307: `${grossProfitRatePct}%`,
    prof_10pct_510: 'مهن 10%',
  };
  return `نموذج ${formCode} · ${methods[profitMethod] ?? 'حسابات'}${isAmended ? ' (معدّل)' : ''}`;
}

/**
 * The columns between the start of the row and the date of filing, by group. A group added here
 * gets its own table without a change to returnsTable.
 */
const COLUMNS: Record<string, Column<Row>[]> = {
  vat10: [
    period,
    state,
    ...amounts(({ vat }) => vat, {
      المبيعات: (vat) => figure(vat.salesTotal),
      المخرجات: (vat) => figure(vat.outputVat),
      المدخلات: (vat) => figure(vat.inputVat),
      'دائن سابق': (vat) => (vat.priorCredit > 0 ? figure(vat.priorCredit) : '—'),
      الصافي: balance,
    }),
  ],
  annual: [
    { title: 'السنة', cell: 'own', value: ({ year }) => year },
    {
      title: 'النموذج والنظام',
      cell: 'text',
      value: ({ annual, shortLabelAr }) => (annual ? modelOf(annual) : shortLabelAr),
    },
    ...amounts(({ annual }) => annual, {
      الإيرادات: (annual) => figure(annual.grossRevenue),
      'صافي الربح': (annual) => figure(annual.netProfit),
      الضريبة: (annual) => figure(annual.netPayable),
      'المساهمة 2.5‰': (annual) => figure(annual.solidarityContribution),
      الإجمالي: (annual) => figure(annual.totalTaxAndSolidarity),
    }),
  ],
  wht41: [
    period,
    form,
    state,
    ...amounts(({ summary }) => otherSummary(summary), {
      'الوعاء / الإجمالي': ({ taxBase, itemCount }) =>
        taxBase > 0 ? figure(taxBase) : itemCount > 0 ? `البنود: ${itemCount}` : '—',
      'الضريبة المستحقة': ({ netPayable }) => figure(netPayable),
    }),
  ],
};

/**
 * For mixed taxes no amount column would fit every row, so the figures are written out as text in
 * a single cell.
 */
const ANY_TAX: Column<Row>[] = [
  { ...form, title: 'نوع الضريبة', cell: 'name' },
  { ...period, cell: 'text' },
  state,
  { title: 'أهم الأرقام المسجلة', cell: 'text sap-figures', value: keyFigures },
];

/**
 * Goes from the most specific reading to the least: VAT, annual, any other summary, a stub that
 * was read, and at last the due date or the reason why figures are missing.
 */
function keyFigures(row: Row): unknown {
  const { vat, annual, summary, state: name, dueDate } = row;
  if (vat) return html`مبيعات ${figure(vat.salesTotal)} · ${balance(vat)}`;
  if (annual)
    return html`إيراد ${figure(annual.grossRevenue)} · ربح ${figure(annual.netProfit)} · ضريبة ومساهمة ${figure(annual.totalTaxAndSolidarity)}`;
  const other = otherSummary(summary);
  if (other)
    return html`${other.taxBase > 0 ? html`وعاء ${figure(other.taxBase)} · ` : nothing}ضريبة ${figure(other.netPayable)}`;
  // An unread form is kept out here, so that it reaches missing() and is shown as not read.
  if (summary && isStub(summary) && !isUnread(summary)) return 'إقرار مقدَّم (بدون أرقام مالية)';
  // The due date only helps while the return is still to be filed; a filed row, or one without a
  // due date, gets the reason instead.
  return name !== 'filed' && dueDate ? html`موعد الاستحقاق: ${ltr(dueDate)}` : missing(row);
}
