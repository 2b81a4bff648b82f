import { banner } from '../../../shared/view/banner';
import { ltr } from '../../../shared/view/ltr';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import type { openTaxOf } from '../../figures/open-tax';
import { startPortalSync } from '../sync/portal-sync';
import { money } from './money';

interface Given {
  open: ReturnType<typeof openTaxOf>;
  /** How the figures beside it treat these documents. */
  effect: string;
  from: string;
  to: string;
}

/** Documents of which the portal has yet to tell how much is tax: with them the figures would be others. */
export function openTax({ open, effect, from, to }: Given): TemplateResult | typeof nothing {
  const { count, total, likelyVat } = open;
  if (!count) return nothing;
  return html`<div id="acc-open-tax">${banner({
    tone: 'wait',
    text: html`مستندات لم تصل تفاصيل ضريبتها من البوابة بعد: ${count}، بإجمالي ${money(total)}. ${effect}${
      likelyVat > 0
        ? html` لو كانت مبيعاتها كلها خاضعة لـ ${ltr('14%')} فضريبتها ${money(likelyVat)}.`
        : nothing
    }`,
    actions: html`<button type="button" class="primary" @click=${() => startPortalSync(from, to)}>استكمال التفاصيل من البوابة ↻</button>`,
  })}</div>`;
}

/** The same beside a single figure. */
export function openTaxNote(count: number): string {
  return count ? ` · لم تصل تفاصيل ضريبة مستندات: ${count}` : '';
}
