import { repeat } from 'lit-html/directives/repeat.js';
import { demoLink } from '../../navigation/view/links';
import { open } from '../../navigation/view/router';
import { TAX_PORTAL } from '../../shared/settings';
import type { Tone } from '../../shared/tone';
import { cardHead } from '../../shared/view/card';
import { emptyState } from '../../shared/view/empty-state';
import { isInPhoneApp } from '../../shared/view/host-os';
import { icon } from '../../shared/view/icon';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { segments } from '../../shared/view/segments';
import { syncText, waitNotice } from '../notices';
import { KEY_Q_APPROVE_WAIT, KEY_Q_SYNC } from '../records';
import { FILTERS, type FilterKey } from '../status';
import { type QueueTable, queueTable } from '../table';
import { fileDrop } from './file-drop';
import type { QueueControl } from './queue-control';
import { COLUMNS, queueRow, type RowActions } from './queue-row';
import './queue.css';
import './queue-table.css';

/** Invoices that go nowhere without the owner show at a glance. */
const CALLS: Partial<Record<FilterKey, Tone>> = { map: 'wait', failed: 'bad' };

/** The card's own frame; `notes` stands between its controls and its table. */
export function queueCard(queue: QueueControl, actions: RowActions, notes: TemplateResult): TemplateResult {
  const table = queueTable(queue.records, queue.filter);
  const isEmpty = table.counts.all === 0;
  const synced = syncText(queue.records[KEY_Q_SYNC]);
  return html`${cardHead({
    title: 'فواتير بانتظار التوقيع',
    note: html`${isInPhoneApp() ? 'من نظامك، وبتوصل من كورفالين على الكمبيوتر' : 'من نظامك، بتتحدّث كل 5 دقايق'}<span id="queue-sync">${synced && ` · ${synced}`}</span>`,
    actions: html`
        <button type="button" id="cx-open-codes-queue" class="quiet" @click=${() => open('codes')}>أكواد الأصناف و GPC</button>
        <button type="button" id="cx-open-queue" @click=${() => open()}>${icon('link')}ربط الأنظمة</button>
        <button type="button" id="q-refresh" class="only-icon" aria-label="تحديث" title="تحديث" @click=${refresh(queue)}>
          ${icon('refresh')}
        </button>`,
  })}
    ${isEmpty ? nothing : controls(queue, table)}
    ${message(queue)}
    ${notes}
    ${isEmpty ? empty(actions) : invoices(queue, table, actions)}`;
}

function refresh(queue: QueueControl) {
  return async ({ currentTarget }: MouseEvent): Promise<void> => {
    const button = currentTarget as HTMLElement;
    button.ariaBusy = 'true';
    await queue.refresh();
    button.ariaBusy = 'false';
  };
}

function controls(queue: QueueControl, { found, fresh, counts }: QueueTable): TemplateResult {
  const chips = FILTERS.map((filter) => {
    const count = counts[filter.key];
    return { ...filter, count, tone: count ? CALLS[filter.key] : undefined };
  });
  const { busy, retryable } = queue;
  return html`<div class="queue-bar">
    <div id="q-filters">${segments('تصفية الفواتير', chips, queue.filter, (key) => queue.show(key))}</div>
    <div id="queue-bulk" class="row" data-ticked=${queue.ticked.length}>
      <span id="queue-count">جديدة: ${fresh} من ${found}</span>
      ${
        retryable.length
          ? html`<button type="button" id="q-retry-all" ?disabled=${busy} @click=${() => queue.retry(retryable)}>جرّب تاني للكل</button>`
          : nothing
      }
      ${
        queue.isAutomatic
          ? html`<span id="queue-auto-note">الوضع تلقائي: الفواتير الجديدة بتتعتمد لوحدها.</span>`
          : nothing
      }
      ${queue.isReviewing ? reviewActions(queue) : nothing}
    </div>
  </div>`;
}

function reviewActions(queue: QueueControl): TemplateResult {
  const { length } = queue.ticked;
  const off = queue.busy || length === 0;
  return html`<button type="button" id="q-all" class="quiet" @click=${() => queue.tickAllNew()}>اختيار كل الجديدة</button>
    <button type="button" id="q-reject" ?disabled=${off} @click=${() => queue.reject()}>رفض المختار</button>
    <button type="button" id="q-approve" class="primary" ?disabled=${off} @click=${() => queue.approve()}>
      اعتماد المختار${length ? ` (${length})` : nothing}
    </button>`;
}

/** What the last action came to stands before the reason why automatic approval waits. */
function message(queue: QueueControl): TemplateResult {
  const notice = waitNotice(queue.records[KEY_Q_APPROVE_WAIT]);
  const { text, tone } = queue.outcome ?? { text: notice, tone: 'wait' };
  return html`<p id="queue-msg" class="note" data-tone=${tone}>${text}</p>`;
}

function invoices(queue: QueueControl, { rows, found }: QueueTable, actions: RowActions): TemplateResult {
  return html`<div id="queue-table-wrap" class="table-scroll">
    <table class="queue-table">
      <thead>
        <tr>
          <th><span class="sr-only">اختيار</span></th>
          <th>رقم الفاتورة</th>
          <th>العميل</th>
          <th>الإجمالي</th>
          <th>التاريخ</th>
          <th>الحالة</th>
          <th><span class="sr-only">إجراءات</span></th>
        </tr>
      </thead>
      <tbody id="queue-body">
        ${
          rows.length
            ? repeat(
                rows,
                ({ item }) => item.id,
                (row) => queueRow(row, queue, actions),
              )
            : html`<tr><td class="none" colspan=${COLUMNS}>مفيش فواتير في التصفية دي.</td></tr>`
        }
      </tbody>
    </table>
    ${rows.length < found ? html`<p id="queue-newest" class="note">أحدث ${rows.length} من ${found}</p>` : nothing}
  </div>`;
}

const empty = ({ takesInvoices, write }: RowActions) => html`<div id="queue-empty">
  ${emptyState({
    icon: 'invoice',
    title: 'مفيش فواتير جديدة دلوقتي',
    text: 'أي فاتورة جديدة من نظامك بتظهر هنا لوحدها وبييجي لك تنبيه. إنت بس سجّل دخول بوابة الفاتورة الإلكترونية، والباقي علينا.',
    actions: html`${takesInvoices() ? html`<button type="button" class="primary" @click=${() => write()}>+ إصدار فاتورة فورية في 15 ثانية</button>` : nothing}
      <a class="button" href=${TAX_PORTAL.origin} target="_blank" rel="noopener">فتح بوابة الفاتورة الإلكترونية</a>
      <button type="button" id="cx-open-empty" @click=${() => open('systems')}>ربط الأنظمة أو رفع Excel</button>
      ${demoLink()}`,
  })}
  ${fileDrop()}
</div>`;
