import { banner } from '../../../shared/view/banner';
import { html, nothing } from '../../../shared/view/render';
import { misreadBefore, repairStatuses } from '../sync/portal-sync';
import type { Work } from '../work';

const TEXTS = {
  statuses: {
    title: 'تحقق سريع من حالات الفواتير المخزّنة (صالح / غير صالح / ملغي)',
    text: 'تم تحديث محرك قراءة حالات فواتير البوابة لضمان استبعاد كل الفواتير غير الصالحة والملغاة والمرفوضة من التقارير والإقرارات 100%.',
    action: 'تصحيح حالات الفواتير الآن ↻',
  },
  returns: {
    title: 'إيصالاتك محتاجة تتقري من البوابة مرة كمان',
    text: 'الإصدارات القديمة كانت ممكن تحسب مرتجعات المطاعم وأنشطة تانية على إنها مبيعات، فضريبتها تزيد في إقراراتك.',
    action: 'اقرأ الإيصالات من جديد ↻',
  },
};

/** Offers to read the portal's documents anew where an older version may have misread them. */
export function repairBanner(work: Work) {
  let isAsking = false;
  async function repair(): Promise<void> {
    isAsking = true;
    work.repaint();
    await repairStatuses();
    isAsking = false;
    work.repaint();
  }
  return () => {
    const misread = misreadBefore();
    if (!misread) return nothing;
    const { title, text, action } = TEXTS[misread];
    return html`<div id="acc-ledger-repair-banner">${banner({
      ...{ tone: 'wait', title, text },
      actions: html`<button type="button" id="acc-ledger-repair-btn" ?disabled=${isAsking} @click=${repair}>${
        isAsking ? 'جاري القراءة من البوابة…' : action
      }</button>`,
    })}</div>`;
  };
}
