import { banner } from '../../../shared/view/banner';
import { html, nothing } from '../../../shared/view/render';
import { hasOldStatuses, repairStatuses } from '../sync/portal-sync';
import type { Work } from '../work';

/** Offers to read the portal's statuses anew, for documents that an older version has archived. */
export function repairBanner(work: Work) {
  let isAsking = false;
  async function repair(): Promise<void> {
    isAsking = true;
    work.repaint();
    await repairStatuses();
    isAsking = false;
    work.repaint();
  }
  return () =>
    hasOldStatuses()
      ? html`<div id="acc-ledger-repair-banner">${banner({
          tone: 'wait',
          title: 'تحقق سريع من حالات الفواتير المخزّنة (صالح / غير صالح / ملغي)',
          text: 'تم تحديث محرك قراءة حالات فواتير البوابة لضمان استبعاد كل الفواتير غير الصالحة والملغاة والمرفوضة من التقارير والإقرارات 100%.',
          actions: html`<button type="button" id="acc-ledger-repair-btn" ?disabled=${isAsking} @click=${repair}>${
            isAsking ? 'جاري التحقق من الحالات…' : 'تصحيح حالات الفواتير الآن ↻'
          }</button>`,
        })}</div>`
      : nothing;
}
