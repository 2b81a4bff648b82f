/*
 * Shows who the taxpayer is, when the portal was last read, and the buttons to export, open the
 * portal or read it again. Everything comes from the stored snapshot and the latest sync progress,
 * both looked up on each repaint. Without a snapshot the export button is left out, an
 * introduction replaces the taxpayer's line, and the connection parts are told that there is none.
 */
import { exportButton } from '../../accounting/view/parts/export-button';
import type { Work } from '../../accounting/view/work';
import { buildSapAuditWorkbook } from '../../exports/reports/portal-audit';
import { cardHead } from '../../shared/view/card';
import { ltr } from '../../shared/view/ltr';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { utcDate } from '../../tax-engine/periods';
import type { SapSnapshot } from '../position/snapshot';
import { ageText } from './age';
import { connectionGuide, connectionPill } from './connection';
import { openPortal } from './open-portal';
import { startSync } from './start-sync';
import { latestProgress } from './sync-progress';

/** Whose taxes these are, how fresh they are, and the ways to bring them up to date. */
export function profileCard(work: Work): TemplateResult {
  // This is the snapshot as stored, not the position worked out for today, and the exported
  // workbook is built from the same one.
  const snapshot = work.books.records.sapSnapshot;
  // No progress at all counts as not running. While a reading runs, the button is disabled and its
  // text says so.
  const isRunning = latestProgress()?.running === true;
  return html`<section class="card">
    ${cardHead({
      title: 'ملفك الضريبي على بوابة ساب',
      note: html`<span id="acc-sap-taxpayer-line">${taxpayerLine(snapshot)}</span>`,
      actions: html`${
        snapshot
          ? exportButton({
              ...{ id: 'acc-sap-export-xlsx-btn', text: 'تصدير إكسل', kind: '.xlsx' },
              file: async () => ({
                name: `quorvalen-sap-audit-${utcDate()}.xlsx`,
                content: buildSapAuditWorkbook(snapshot),
              }),
            })
          : nothing
      }
        <button type="button" id="acc-sap-open-ws-btn" class="quiet" @click=${() => openPortal('workspace')}>فتح بوابة ساب</button>
        <button type="button" id="acc-sap-sync-now-btn" ?disabled=${isRunning} @click=${() => startSync(work)}>${
          isRunning ? 'جاري التحديث تلقائياً…' : 'تحديث من ساب ↻'
        }</button>`,
    })}
    <div class="acc-bar acc-chips">
      ${connectionPill(snapshot !== null)}
      <span id="acc-sap-last-sync-chip">آخر تحديث: ${ageText(snapshot?.syncedAt)}</span>
      <span>قراءة آمنة فقط بدون أي إرسال أو تعديل على البوابة</span>
    </div>
    ${connectionGuide(snapshot !== null)}
  </section>`;
}

function taxpayerLine(snapshot: SapSnapshot | null) {
  // The defaults let one path serve a missing snapshot, a missing taxpayer and missing names.
  const { fullName = '', accountId = '', tin, taxOffice, subscActive } = snapshot?.taxpayer ?? {};
  // Either one is enough to leave the introduction. With only an account id, the line opens with a
  // general title in place of the name.
  if (!fullName && !accountId)
    return 'عرض مبسّط وواضح لكل إقراراتك وأرصدتك ومدفوعاتك الفعلية وتنبيهاتك — يتحدث بالكامل تلقائياً بضغطة واحدة.';
  // The subscription has three states: true and false each add a remark, and an unknown value adds
  // none, so nothing is claimed about it.
  return html`<span dir="auto">${fullName || 'ملف ممول ساب'}</span>${tin ? html` · ر.ض ${ltr(tin)}` : nothing}${
    taxOffice ? ` · ${taxOffice}` : nothing
  }${subscActive === true ? ' · اشتراك البوابة ساري ✓' : nothing}${
    subscActive === false ? ' · تنبيه: جدّد اشتراك البوابة' : nothing
  }`;
}
