import { html, nothing } from '../../../shared/view/render';
import { withKeys } from '../parts/keys';
import type { Work } from '../work';

/** What the company's earlier returns on the core-taxation portal have settled. */
export function calibrationNote(work: Work) {
  const { sapSnapshot, prefs } = work.books.records;
  const calibration = sapSnapshot?.calibration;
  if (!calibration?.calibrated || prefs.isEntityAssumed) return nothing;
  const { profitMethodLabelAr, consistentYears, activityName, taxOffice, payrollEndedDate } = calibration;
  const parts = [
    activityName && `النشاط المسجل: ${activityName}`,
    taxOffice && `المأمورية: ${taxOffice}`,
    payrollEndedDate
      ? `المرتبات: منتهية في ${payrollEndedDate}`
      : calibration.hasEmployees && 'المرتبات: سارية',
  ].filter((part) => typeof part === 'string' && part !== '');
  return html`<div id="acc-annual-sap-cal-banner" data-tone="ok">
    <strong>✓ مضبوط تلقائياً من إقراراتك السابقة على ساب: ${profitMethodLabelAr || prefs.entityType}${
      consistentYears.length ? ` · ثابت في سنوات ساب السابقة: ${consistentYears.join('، ')}` : ''
    }</strong>
    ${parts.length ? html`<p>${withKeys(parts.join(' · '))}</p>` : nothing}
  </div>`;
}
