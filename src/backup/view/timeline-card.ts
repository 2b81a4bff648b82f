import { repeat } from 'lit-html/directives/repeat.js';
import { icon } from '../../shared/view/icon';
import { pill } from '../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { deviceOf } from '../envelope/counts';
import { formatArTime } from '../format-time';
import { isOwnState } from '../origins';
import {
  categoryBadge,
  FILTERS,
  type Filter,
  invoicesIn,
  savedSize,
  type TimelineEntry,
} from '../timeline-entries';
import type { BackupControl, BackupState } from './control';
import { isolatedDigits } from './isolated-digits';
import { toldLine } from './status-card';

export function timelineCard(state: BackupState, entries: readonly TimelineEntry[], control: BackupControl) {
  const shown = entries.filter(FILTERS[state.filter].shows);
  return html`<section class="card" id="bk-timeline">
    <header class="card-head">
      <div class="card-title">
        <h3>
          السجل الزمني للنسخ الاحتياطية (استرجاع أي نسخة بضغطة واحدة)
          <span class="pill" id="bk-history-count" data-tone="ready">نسخ محفوظة: ${entries.length}</span>
        </h3>
        <p>اختار أي نسخة بالعمليات أو بالساعات أو باليوم لاسترجاعها فوراً — وبتتحفظ لوحدها نسخة «قبل الاسترجاع» ونسخة «بعد الاسترجاع»</p>
      </div>
      <div class="row">
        <button type="button" id="bk-cloud-refresh" class="quiet" @click=${() => control.readCloud()}>
          ${icon('refresh')}<span>تحديث السجل السحابي</span>
        </button>
      </div>
    </header>
    <div class="place-bar">
      <div id="bk-timeline-filters" class="segments" role="group" aria-label="تصفية سجل النسخ الاحتياطية">
        ${(Object.keys(FILTERS) as Filter[]).map(
          (key) => html`<button
            type="button"
            data-bkfilter=${key}
            aria-pressed=${key === state.filter}
            @click=${() => control.choose(key)}
          >${FILTERS[key].text}${key === 'cloud' ? icon('cloud') : nothing}</button>`,
        )}
      </div>
    </div>
    <ol id="bk-timeline-list">
      ${
        shown.length
          ? repeat(
              shown,
              ({ id }) => id,
              (entry) => row(entry, state, control),
            )
          : none(state, entries)
      }
    </ol>
  </section>`;
}

function none({ local }: BackupState, entries: readonly TimelineEntry[]): TemplateResult {
  const text = !local
    ? 'جاري تحميل السجل الزمني للنسخ المشفرة…'
    : entries.length
      ? 'لا توجد نسخ مطابقة لهذا التصنيف.'
      : 'لا توجد نسخ في السجل بعد — اضغط «حفظ نسخة الآن» أو اعمل أي عملية وسيتم الحفظ تلقائياً.';
  return html`<li class="empty-state">${icon('clock')}<p>${text}</p></li>`;
}

function row(entry: TimelineEntry, { pressed, isRestoring, origins }: BackupState, control: BackupControl) {
  const { id, createdAt, reason, category, counts, hasLocal } = entry;
  const badge = categoryBadge(category);
  const size = savedSize(counts);
  const told = pressed?.id === id ? pressed.told : null;
  const isGuard = category === 'pre_restore' || category === 'post_restore';
  const device = deviceOf(entry);
  const isOthers = Boolean(device && origins && !isOwnState(origins, { snapshotId: id, device }));
  const action = isOthers ? 'هاتها جنب اللي هنا' : 'استرجاع هذه النسخة';
  return html`<li
    class=${`bk-row ${isGuard ? 'is-guard' : hasLocal ? '' : 'is-server'}`}
    aria-busy=${told?.busy ? 'true' : nothing}
  >
    <p class="bk-when">
      <bdi>${formatArTime(createdAt)}</bdi>
      ${size ? html`<small><span>· </span>مضغوط <bdi dir="ltr">${size}</bdi></small>` : nothing}
    </p>
    <div class="bk-what"><strong>${isolatedDigits(reason)}</strong><small>${contents(counts)}</small></div>
    ${pill(badge.text, badge.tone)} ${place(entry, isOthers)}
    <button
      type="button"
      class="small"
      aria-label=${`${action}: ${reason}، ${formatArTime(createdAt)}`}
      ?disabled=${isRestoring}
      @click=${() => control.restoreEntry(id)}
    >${action}</button>
    ${told ? html`<p class="bk-told" data-tone=${told.tone ?? nothing} aria-hidden="true">${toldLine(told)}</p>` : nothing}
  </li>`;
}

function contents(counts: TimelineEntry['counts']) {
  const { expenses, employees, companies, hasPortalCred, hasSapCred } = counts;
  const figures = [
    invoicesIn(counts),
    `مصروفات: ${expenses ?? 0}`,
    `موظفين: ${employees ?? 0}`,
    `شركات: ${companies || 1}`,
  ];
  return [...figures, ...(hasPortalCred || hasSapCred ? ['+ بيانات الدخول التلقائي'] : [])].join(' · ');
}

function place({ hasLocal, hasCloud }: TimelineEntry, isOthers: boolean): TemplateResult {
  const onServer = isOthers ? 'من جهاز تاني' : 'سحابي';
  const [text, tone] =
    hasLocal && hasCloud ? ['محلي + سحابي', 'ok'] : hasCloud ? [onServer, 'ready'] : ['محلي مشفّر', 'muted'];
  return html`<span class="pill bk-place" data-tone=${tone}>
    ${text}${hasLocal ? nothing : icon('cloud')}${icon('lock')}
  </span>`;
}
