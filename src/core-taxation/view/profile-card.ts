import { ltr } from '../../accounting/view/parts/keys';
import type { Work } from '../../accounting/view/work';
import { buildSapAuditWorkbook } from '../../exports/reports/portal-audit';
import { cardHead } from '../../shared/view/card';
import { downloadBlob } from '../../shared/view/download';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { send } from '../../shared/view/send';
import { announce, UNEXPECTED_ERROR } from '../../shared/view/status-line';
import { utcDate } from '../../tax-engine/periods';
import type { SapSnapshot } from '../position/snapshot';
import { ageText } from './age';
import { connectionGuide, connectionPill } from './connection';
import { startSync } from './start-sync';
import { latestProgress } from './sync-progress';

/** Whose taxes these are, how fresh they are, and the ways to bring them up to date. */
export function profileCard(work: Work): TemplateResult {
  const snapshot = work.books.records.sapSnapshot;
  const isRunning = latestProgress()?.running === true;
  return html`<section class="card">
    ${cardHead({
      title: 'ملفك الضريبي على منظومة ساب',
      note: html`<span id="acc-sap-taxpayer-line">${taxpayerLine(snapshot)}</span>`,
      actions: html`${
        snapshot
          ? html`<button type="button" id="acc-sap-export-xlsx-btn" class="quiet" @click=${() => exportAudit(snapshot)}><span>تصدير إكسل <bdi dir="ltr">(.xlsx)</bdi></span></button>`
          : nothing
      }
        <button type="button" id="acc-sap-open-ws-btn" class="quiet" @click=${openPortal}>فتح بوابة الضرائب</button>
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
  const { fullName = '', accountId = '', tin, taxOffice, subscActive } = snapshot?.taxpayer ?? {};
  if (!fullName && !accountId)
    return 'عرض مبسّط وواضح لكل إقراراتك وأرصدتك ومدفوعاتك الفعلية وتنبيهاتك — يتحدث بالكامل تلقائياً بضغطة واحدة.';
  return html`<span dir="auto">${fullName || 'ملف ممول ساب'}</span>${tin ? html` · ر.ض ${ltr(tin)}` : nothing}${
    taxOffice ? ` · ${taxOffice}` : nothing
  }${subscActive === true ? ' · اشتراك البوابة ساري ✓' : nothing}${
    subscActive === false ? ' · تنبيه: جدّد اشتراك البوابة' : nothing
  }`;
}

async function openPortal(): Promise<void> {
  const answer = await send('sap-open-workspace', { target: 'workspace' });
  if (!answer?.ok) announce(UNEXPECTED_ERROR, 'bad');
}

function exportAudit(snapshot: SapSnapshot): void {
  const isSaved = downloadBlob(
    `quorvalen-sap-audit-${utcDate()}.xlsx`,
    buildSapAuditWorkbook(snapshot),
    'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  );
  if (!isSaved) announce(UNEXPECTED_ERROR, 'bad');
}
