import { counted, DOCUMENTS } from '../../../shared/arabic-count';
import { choicesOf } from '../../../shared/choice';
import { cardHead } from '../../../shared/view/card';
import { emptyState } from '../../../shared/view/empty-state';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { selectInput, typed } from '../../../shared/view/typed-field';
import type { LedgerStatuses } from '../../figures/ledger';
import { openComposer } from '../composer/composer';
import { openDocument } from '../document/document-drawer';
import { choice } from '../parts/choice';
import { exportButton } from '../parts/export-button';
import { withKeys } from '../parts/keys';
import { partShown } from '../parts/part-shown';
import { startPortalSync, syncedMonths } from '../sync/portal-sync';
import type { CreateTab } from '../work';
import { documentTable } from './document-table';
import { filters, KINDS, SOURCES, STATUSES } from './filters';
import { repairBanner } from './repair-banner';
import { writtenTwice } from './written-twice';

const DIRECTIONS = { all: 'الكل', sale: 'المبيعات', purchase: 'المشتريات' };

/** So many fill the window. While the owner types, more would take too long to lay out between two keys. */
const FIRST_ROWS = 40;
const PAUSE_MS = 250;

/** The documents of the period, the newest first. */
export const ledger: CreateTab = (work) => {
  const oldStatuses = repairBanner(work);
  const writtenCard = writtenTwice(work);
  let typing: ReturnType<typeof setTimeout> | undefined;
  const set = (name: keyof typeof filters, value: string) => {
    filters[name] = value;
    work.repaint();
  };
  const search = typed((q) => {
    clearTimeout(typing);
    typing = setTimeout(() => {
      typing = undefined;
      work.repaint();
    }, PAUSE_MS);
    set('q', q);
  });
  const select = (name: 'source' | 'kind' | 'status', label: string, options: Record<string, string>) =>
    selectInput(
      `acc-ledger-${name}`,
      choicesOf(Object.entries(options)),
      filters[name],
      (value) => set(name, value),
      label,
    );

  const add = () => openComposer(work);
  const addButton = html`<button type="button" id="acc-manual-add-btn" class="primary" @click=${add}>+ إضافة فاتورة يدوية / استيراد</button>`;
  const exported = (kind: 'csv' | 'xlsx') =>
    exportButton({
      ...(kind === 'csv'
        ? { id: 'acc-ledger-docs-export', text: 'تصدير CSV' }
        : { id: 'acc-ledger-xlsx-export', text: 'تصدير إكسل', kind: '.xlsx' }),
      file: () => work.books.ask('ledgerFile', { kind, period: work.periods.period, filter: { ...filters } }),
    });

  return () =>
    work.paintWith(
      'ledger',
      { period: work.periods.period, filter: { ...filters } },
      ({
        label,
        documents,
        statuses,
        found,
        rows,
        twice,
      }) => html`${oldStatuses()}${writtenCard(twice)}<section class="card">
        ${cardHead({
          title: html`<span id="acc-ledger-heading">دفتر الفواتير والمستندات (البوابة + اليدوي والاستيراد)</span>`,
          note: html`<span id="acc-ledger-filter-meta">الفترة المعروضة: ${withKeys(label)} (${counted(documents, DOCUMENTS)}) — اضغط على أي صف لعرض التفاصيل أو تعديل المستندات اليدوية</span>`,
          actions: html`${exported('csv')}${exported('xlsx')}${documents ? addButton : nothing}`,
        })}
        <div class="acc-bar">
          ${choice({
            ...{ id: 'acc-ledger-dir-pills', label: 'الاتجاه', data: 'dir', options: DIRECTIONS },
            chosen: filters.direction,
            choose: (key) => set('direction', key),
          })}
          <input
            type="search"
            id="acc-ledger-q"
            aria-label="بحث في الدفتر"
            placeholder="ابحث برقم الفاتورة، العميل/المورد، الرقم الضريبي، العملة…"
            .value=${filters.q}
            @input=${search}
          />
          ${select('source', 'المصدر', SOURCES)}${select('kind', 'النوع', KINDS)}${select('status', 'الحالة', STATUSES)}
        </div>
        ${documents ? statusStrip(statuses) : nothing}
        <div id="acc-ledger-docs">${
          rows.length
            ? html`${documentTable(typing ? rows.slice(0, FIRST_ROWS) : rows, (doc) => openDocument(work, doc))}${partShown(rows.length, found)}`
            : documents
              ? html`<p class="cx-hint">لا توجد مستندات مطابقة للتصفية الحالية في «${withKeys(label)}». يمكنك إضافة فاتورة يدوياً من الزر أعلاه.</p>`
              : emptyPeriod(label, add)
        }</div>
      </section>`,
    );
};

/** Nothing to narrow down yet: the two ways to fill the period. */
function emptyPeriod(label: string, add: () => unknown): TemplateResult {
  const { from, to } = syncedMonths();
  return emptyState({
    icon: 'invoice',
    title: html`لا توجد فواتير مسجلة في «${withKeys(label)}» بعد`,
    text: 'يمكنك سحب فواتير البوابة أو تسجيل فاتورة مبيعات/مشتريات يدوياً بدون اشتراط الربط.',
    actions: html`<button type="button" class="primary" @click=${() => startPortalSync(from, to)}>سحب هذه الفترة من البوابة ↻</button>
      <button type="button" id="acc-manual-add-btn" @click=${add}>+ إضافة فاتورة يدوية</button>`,
  });
}

/** What counts in the returns, and what is left out of them. */
function statusStrip(statuses: LedgerStatuses): TemplateResult {
  const { valid, credits, debits, pending, invalid, cancelled, rejected, underReview } = statuses;
  const leftOut = invalid + cancelled + rejected + underReview;
  const parts = Object.entries({
    'غير صالح': invalid,
    ملغي: cancelled,
    مرفوض: rejected,
    'قيد المراجعة': underReview,
  });
  const chip = (tone: string, state: string, text: string) =>
    html`<span class="acc-gate-chip ${state}" data-tone=${tone}>${text}</span>`;
  return html`<div id="acc-ledger-status-strip" class="acc-bar acc-chips">
    ${chip('ok', 'is-ok', `✓ صالح ومحسوب في التقارير: ${valid}${credits ? ` · إشعار دائن (−): ${credits}` : ''}${debits ? ` · إشعار مدين (+): ${debits}` : ''}`)}
    ${pending ? chip('wait', 'is-warn', `⚠ طلب إلغاء/رفض معلق: ${pending}`) : nothing}
    ${
      leftOut
        ? chip(
            'bad',
            'is-bad',
            `مستبعد تلقائياً من الإقرارات والتقارير (${leftOut}): ${parts
              .filter(([, count]) => count)
              .map(([name, count]) => `${name}: ${count}`)
              .join(' · ')}`,
          )
        : nothing
    }
  </div>`;
}
