import { formatMoney } from '../../../queue/amounts';
import { dialog } from '../../../shared/view/dialog';
import { ltr } from '../../../shared/view/ltr';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { normalizeManualDocument } from '../../../tax-engine/manual-document';
import { draftOf } from '../../composer/manual-form';
import { canBeSigned, lacksItsInvoice } from '../../composer/signing';
import { nameOf } from '../company-name';
import { figure, money } from '../parts/money';
import { composerFields } from './composer-form';
import type { ComposerActions, Composing } from './composing';
import { copyBar } from './copy-bar';
import '../parts/entry-form.css';
import './composer.css';

export const COMPOSER = 'acc-manual-drawer';
export const FORM = 'acc-man-form';

export function composerDialog(composing: Composing, actions: ComposerActions): TemplateResult {
  const { work, form, isBusy } = composing;
  const { company, companies } = work.books;
  const submit = (event: Event) => {
    event.preventDefault();
    void actions.save(false);
  };
  return dialog({
    id: COMPOSER,
    shape: 'drawer',
    title: html`<span id="acc-man-title" tabindex="-1">${titleOf(composing)}</span>`,
    sub: html`<small>${
      companies.length > 1 ? html`<strong dir="auto">${nameOf(company)}</strong> · ` : nothing
    }متعددة العملات والبنود والضرائب — محفوظة محلياً ومحمية من المسح وتدخل مباشرة في كل الإقرارات وشيتي ساب</small>`,
    close: { id: 'acc-man-close', text: 'إغلاق' },
    body: html`<form id=${FORM} class="acc-form" ?inert=${isBusy} @submit=${submit}>
      ${form.id ? nothing : copyBar(composing, actions)}${composerFields(composing, actions)}
    </form>`,
    actions: foot(composing, actions),
  });
}

function titleOf({ form, isCopy }: Composing): unknown {
  if (form.id) return html`تعديل المستند اليدوي · ${ltr(form.internalId)}`;
  return isCopy
    ? 'نسخ فاتورة مشابهة برقم جديد (عدّل واعتمد فوراً)'
    : 'إنشاء فاتورة مبيعات / مشتريات سريعة (أو نسخ من فاتورة مشابهة)';
}

function foot(
  { form, error, isBusy, wasSent, isUnsigned, maySign }: Composing,
  { save, close }: ComposerActions,
): TemplateResult {
  // The invoices that a note can refer to are on offer for new documents alone.
  const isSignable = maySign && canBeSigned(form) && !wasSent && !(form.id && lacksItsInvoice(form));
  // Whoever edits a stored one may only want to note a payment.
  const isMeant = isSignable && (!form.id || isUnsigned);
  return html`${totals(form)}
    <p id="acc-man-err" class="note" data-tone="bad" role="alert">${error}</p>
    <div class="row">
      ${
        isSignable
          ? html`<button type="button" id="acc-man-save-and-sign" class=${isMeant ? 'primary' : nothing} ?disabled=${isBusy} @click=${() => save(true)}>⚡ حفظ واعتماد للتوقيع الفوري بالفلاشة</button>`
          : nothing
      }
      <button type="submit" form=${FORM} class=${isMeant ? nothing : 'primary'} ?disabled=${isBusy}>حفظ المستند في الدفاتر</button>
      <button type="button" id="acc-man-cancel" class="quiet" @click=${close}>إلغاء</button>
    </div>`;
}

/** What the document comes to in the books. */
function totals(form: Composing['form']): TemplateResult {
  const doc = normalizeManualDocument(draftOf(form));
  const { netAmount, vatAmount, scheduleTax, whtAmount, totalAmount, currency, foreignTotalAmount } = doc;
  const shown = (label: string, amount: unknown) => html`<div><dt>${label}</dt><dd>${amount}</dd></div>`;
  return html`<dl id="acc-man-totals-box">
    ${shown('صافي القيمة (ج.م)', figure(netAmount))}
    ${shown('ق.م.ض + جدول', figure(vatAmount + scheduleTax))}
    ${shown('خصم تحت حساب الضريبة (T4)', figure(whtAmount, '− '))}
    <div class="total">
      <dt>الإجمالي النهائي</dt>
      <dd>${money(totalAmount)}${
        currency === 'EGP'
          ? nothing
          : html` <small>(${ltr(formatMoney(foreignTotalAmount, currency))})</small>`
      }</dd>
    </div>
  </dl>`;
}
