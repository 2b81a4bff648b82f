import { open } from '../../navigation/view/router';
import { formatMoney } from '../../queue/amounts';
import { closeDialog, dialog } from '../../shared/view/dialog';
import { emptyState } from '../../shared/view/empty-state';
import { isInPhoneApp } from '../../shared/view/host-os';
import { icon } from '../../shared/view/icon';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { totalsOf } from '../totals';
import { copyBar } from './composer-copy';
import { composerForm } from './composer-form';
import type { ComposerActions, Composing } from './composing';
import './composer.css';

export const COMPOSER = 'qvn-qi-modal';

export function composerDialog(
  isLocal: boolean,
  composing: Composing | null,
  actions: ComposerActions,
): TemplateResult {
  const frame = { id: COMPOSER, shape: 'wide', title: 'إصدار وتوقيع فاتورة إلكترونية فورية' } as const;
  if (!isLocal) return dialog({ ...frame, body: notForThisAccount });
  if (!composing) return dialog({ ...frame, body: html`` });
  return dialog({
    ...frame,
    body: html`${copyBar(composing, actions)}${composerForm(composing, actions)}`,
    actions: foot(composing, actions),
  });
}

/** Its queue is on the account server, which takes invoices from the owner's systems and files only. */
const notForThisAccount = emptyState({
  icon: 'invoice',
  title: 'فواتير حسابك بتيجي من نظامك',
  text: 'الفاتورة الفورية متاحة للحسابات اللي فواتيرها محفوظة على الجهاز. ارفع فواتيرك ملف، أو اربط نظامك وهتوصل لوحدها.',
  actions: html`<button type="button" class="primary" @click=${leaveFor('upload')}>رفع شيت Excel / CSV</button>
    <button type="button" @click=${leaveFor('systems')}>ربط الأنظمة</button>`,
});

function leaveFor(tab: string) {
  return () => {
    closeDialog(COMPOSER);
    open(tab);
  };
}

function foot({ form, error, busy }: Composing, { submit }: ComposerActions): TemplateResult {
  const { net, tableTax, vat, withheld, total } = totalsOf(form);
  const canSign = !isInPhoneApp();
  return html`<div class="composer-sum">
      <p id="qvn-qi-breakdown">
        الصافي: ${money(net)}${tableTax > 0 ? html` · ضريبة الجدول: ${money(tableTax, '+')}` : nothing} · ق.م.ض: ${money(vat, '+')}${
          withheld > 0
            ? html` · خصم تحت حساب الضريبة (${form.withholding}%): ${money(withheld, '−')}`
            : nothing
        }
      </p>
      <strong id="qvn-qi-grand">${money(total)}</strong>
    </div>
    <p id="qvn-qi-err" class="note" data-tone="bad" role="alert">${error}</p>
    <div class="composer-send">
      ${
        canSign
          ? html`<button type="button" id="qvn-qi-sign-now" class="primary" ?disabled=${busy} @click=${() => submit(true, true)}>
              ${icon('bolt')}اعتمد ووقّع بالفلاشة الآن
            </button>`
          : nothing
      }
      <button type="button" id="qvn-qi-approve-only" class=${canSign ? nothing : 'primary'} ?disabled=${busy} @click=${() => submit(true, false)}>
        ${icon('check')}اعتمد وأضف للطابور
      </button>
      <button type="button" class="quiet" ?disabled=${busy} @click=${() => submit(false, false)}>حفظ للمراجعة</button>
    </div>`;
}

function money(amount: number, sign = ''): TemplateResult {
  return html`<bdi dir="ltr">${sign}${formatMoney(amount, 'EGP')}</bdi>`;
}
