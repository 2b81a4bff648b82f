import { icon } from '../../../shared/view/icon';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import type { Form41Figures } from '../../figures/form41';
import { withKeys } from '../parts/keys';

const MOST = 6;

/** What the portal would refuse or ask about, each line leading to its entry. */
export function sheetCheck({ errors, warnings }: Form41Figures): TemplateResult | typeof nothing {
  if (!errors.length && !warnings.length) return nothing;
  return html`<div id="acc-wht-audit-box" class="banner" data-tone=${errors.length ? 'bad' : 'wait'}>
    ${icon('alert')}
    <div class="banner-text">
      <h3>${
        errors.length
          ? `شيت نموذج 41 — أخطاء يجب تصحيحها قبل الرفع: ${errors.length}`
          : `شيت نموذج 41 — تنبيهات للمراجعة: ${warnings.length}`
      }</h3>
      <ul>
        ${errors.slice(0, MOST).map((text) => line('✕', text))}
        ${warnings.slice(0, MOST).map((text) => line('⚠', text))}
      </ul>
    </div>
  </div>`;
}

/** The sheet counts its entries from 1, in the order of the table. */
function line(mark: string, text: string): TemplateResult {
  const [, serial] = /^صف #(\d+)/.exec(text) ?? [];
  const show = () => {
    const row = document.querySelectorAll<HTMLElement>('#acc-wht41-body tbody tr')[Number(serial) - 1];
    row?.scrollIntoView({ block: 'center' });
    row?.querySelector<HTMLElement>('input, button')?.focus({ preventScroll: true });
  };
  return html`<li><button type="button" class="as-link" @click=${show}>${mark} ${withKeys(text)}</button></li>`;
}
