import { overviewStrip } from '../../../core-taxation/view/overview-strip';
import { cardHead } from '../../../shared/view/card';
import { emptyState } from '../../../shared/view/empty-state';
import { html, type TemplateResult } from '../../../shared/view/render';
import type { Overview } from '../../figures/overview';
import { openComposer } from '../composer/composer';
import { withKeys } from '../parts/keys';
import { row } from '../parts/rows';
import { startPortalSync, syncedMonths } from '../sync/portal-sync';
import type { CreateTab, Work } from '../work';
import { keyFigures } from './key-figures';
import { monthsCard } from './months-card';
import { returnsCard } from './returns-card';
import { watchList } from './watch-list';
import './overview.css';

/** How the company stands: first the answer for its owner, then what it rests on. */
export const overview: CreateTab = (work) => () =>
  work.paintWith(
    'overview',
    { period: work.periods.period },
    (figures) => html`
      ${figures.documents ? '' : emptyPeriod(work, figures)}
      ${overviewStrip(work)}
      ${keyFigures(figures)}
      <div class="acc-columns">
        <div>${monthsCard(work, figures)}</div>
        <div>${watchList(work, figures)}${returnsCard(work, figures)}</div>
      </div>
      ${calendar(figures)}`,
  );

function emptyPeriod(work: Work, { label }: Overview): TemplateResult {
  const { from, to } = syncedMonths();
  return html`<section id="acc-empty-period" class="card">${emptyState({
    icon: 'invoice',
    title: html`<span id="acc-ep-title">لا توجد فواتير مسجلة في «${withKeys(label)}» بعد</span>`,
    text: html`<span id="acc-ep-sub">يمكنك سحب فواتير البوابة أو تسجيل فاتورة مبيعات/مشتريات يدوياً بدون اشتراط الربط.</span>`,
    actions: html`<button type="button" id="acc-ep-sync-btn" class="primary" @click=${() => startPortalSync(from, to)}>سحب هذه الفترة من البوابة ↻</button>
      <button type="button" id="acc-ep-manual-btn" @click=${() => openComposer(work, { direction: 'sale' })}>+ إضافة فاتورة يدوية</button>`,
  })}</section>`;
}

function calendar({ deadlines }: Overview): TemplateResult {
  return html`<section class="card">
    ${cardHead({ title: 'التقويم الضريبي القادم', note: 'مواعيد الإقرارات المصرية' })}
    <div id="acc-calendar-list" class="acc-rows">${deadlines.map(({ title, note, due }) =>
      row({ title, note, state: html`<bdi class="pill mono" data-tone="ready" dir="ltr">${due}</bdi>` }),
    )}</div>
  </section>`;
}
