import { guard } from 'lit-html/directives/guard.js';
import { countryChoices } from '../../../documents/codes/countries';
import { LONGEST_ADDRESS } from '../../../exports/upload-sheets/texts';
import { SAME_SALE } from '../../../quick-invoice/quick-form';
import { choiceField } from '../../../shared/choice';
import { TYPED_FIGURE_ABOVE_0, withoutThousands } from '../../../shared/typed-figure';
import { field } from '../../../shared/view/field';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { selectField, takeWhole, textField, textInput } from '../../../shared/view/typed-field';
import { CURRENCIES_EG } from '../../../tax-engine/currencies';
import {
  DIRECTIONS,
  KINDS,
  PAYMENT_METHODS,
  PAYMENT_STATUSES,
  PRICE_MODES,
  SAP_DOC_TYPES,
} from '../../composer/choices';
import {
  isAbroad,
  isDeductible,
  type ManualForm,
  withCurrency,
  withDocumentType,
  withParty,
} from '../../composer/manual-form';
import { canBeSigned } from '../../composer/signing';
import type { ComposerActions, Composing } from './composing';
import { lineCards } from './line-cards';

/** Pounds and piastres. */
const TYPED_MONEY = '[0-9٠-٩]+([.٫][0-9٠-٩]{1,2})?';

const CURRENCIES = CURRENCIES_EG.map(({ code, label }) => ({ value: code, text: label }));

export function composerFields({ work, help, form }: Composing, actions: ComposerActions): TemplateResult {
  return html`${documentFields(form, work.books.records.prefs, actions)}
    <h3>بيانات العميل / المورد</h3>
    ${partyFields(form, help.parties, work.books.records.prefs, actions)}
    ${lineCards(form, (lines) => actions.change({ lines }))} ${paymentFields(form, actions)}`;
}

type Prefs = Parameters<typeof withCurrency>[2];

function documentFields(form: ManualForm, prefs: Prefs, actions: ComposerActions): TemplateResult {
  const { change } = actions;
  const { currency } = form;
  return html`<div class="acc-fields">
    ${
      form.sameSale === undefined
        ? nothing
        : html`<div class="all">${selectField('acc-man-same', 'بدل الفاتورة الأصلية؟ *', SAME_SALE, form.sameSale, (sameSale) => change({ sameSale }))}</div>`
    }
    ${selectField('acc-man-dir', 'الاتجاه *', DIRECTIONS, form.direction, actions.chooseDirection)}
    ${selectField('acc-man-kind', 'نوع المستند *', KINDS, form.kind, actions.chooseKind)}
    <div class="two">${field({
      id: 'acc-man-invno',
      label: 'رقم الفاتورة / الشهادة الجمركية *',
      control: html`<div class="acc-with-button">
        ${textInput('acc-man-invno', form.internalId, (internalId) => change({ internalId }), { ltr: true, length: 25, hint: 'مثال: INV-2026-105' })}
        <button type="button" id="acc-man-gen-invno" class="qvn-inline-link-btn" @click=${actions.renumber}>توليد رقم تسلسلي تلقائي ↻</button>
      </div>`,
    })}</div>
    ${textField('acc-man-date', 'تاريخ الإصدار *', form.dateIssued, (dateIssued) => change({ dateIssued }), { type: 'date', isRequired: true })}
    ${textField('acc-man-due', 'تاريخ الاستحقاق', form.dueDate, (dueDate) => change({ dueDate }), { type: 'date' })}
    ${selectField(
      'acc-man-currency',
      'العملة',
      choiceField(CURRENCIES, { value: currency, text: currency }).choices,
      currency,
      (chosen) => change(withCurrency(form, chosen, prefs)),
    )}
    ${textField(
      'acc-man-fx',
      'سعر الصرف للجنيه (البنك المركزي)',
      form.fxRate,
      (fxRate) => change({ fxRate }),
      {
        ltr: true,
        figure: TYPED_FIGURE_ABOVE_0,
        isRequired: true,
        isDisabled: currency === 'EGP',
      },
    )}
    <div class="two">${selectField('acc-man-sap-doctyp', 'نوع مستند ساب (اختياري)', SAP_DOC_TYPES, form.sapDocTyp, (sapDocTyp) => change(withDocumentType(form, sapDocTyp)))}</div>
    <div class="two">${selectField('acc-man-pricemode', 'طريقة تسعير البنود', PRICE_MODES, form.priceMode, (mode) => change({ priceMode: mode as ManualForm['priceMode'] }))}</div>
  </div>`;
}

function partyFields(
  form: ManualForm,
  parties: Composing['help']['parties'],
  prefs: Prefs,
  { change }: ComposerActions,
): TemplateResult {
  const optional = (
    id: string,
    label: string,
    name: 'counterpartyNationalId' | 'counterpartyFileNo' | 'counterpartyPhone',
    length: number,
  ) =>
    textField(id, label, form[name], (value) => change({ [name]: value }), {
      ltr: true,
      length,
      hint: 'اختياري',
    });
  return html`<div class="acc-fields">
      <div class="two">${textField(
        'acc-man-party-name',
        'الاسم *',
        form.counterpartyName,
        (counterpartyName) => change({ counterpartyName }),
        {
          list: 'acc-party-datalist',
          hint: 'اسم الشركة أو العميل',
          left: (counterpartyName) => change(withParty({ ...form, counterpartyName }, parties, prefs)),
        },
      )}</div>
      <div @mousedown=${takeWhole}>${textField('acc-man-party-rin', 'الرقم الضريبي (9 أرقام)', form.counterpartyRin, (counterpartyRin) => change({ counterpartyRin }), { ltr: true, length: 20, hint: '310123456' })}</div>
      ${optional('acc-man-party-nid', 'الرقم القومي / جواز السفر', 'counterpartyNationalId', 20)}
      <div class="two">${textField('acc-man-party-addr', 'العنوان (إلزامي لساب — حد 55 حرف) *', form.address, (address) => change({ address }), { length: LONGEST_ADDRESS, hint: 'مثال: مدينة نصر - القاهرة' })}</div>
      ${
        canBeSigned(form) && isAbroad(form)
          ? selectField(
              'acc-man-party-country',
              'الدولة (للتوقيع)',
              countryChoices(),
              form.country,
              (country) => change({ country }),
            )
          : nothing
      }
      ${optional('acc-man-party-file', 'رقم الملف الضريبي', 'counterpartyFileNo', 25)}
      ${optional('acc-man-party-phone', 'رقم الموبايل', 'counterpartyPhone', 20)}
    </div>
    <datalist id="acc-party-datalist">${guard([parties], () => parties.map(({ name }) => html`<option value=${name}></option>`))}</datalist>`;
}

function paymentFields(form: ManualForm, { change }: ComposerActions): TemplateResult {
  const tickVat = ({ currentTarget }: Event) =>
    change({ vatDeductible: (currentTarget as HTMLInputElement).checked });
  const { direction, kind, vatDeductible } = form;
  const isWithoutNumber =
    direction === 'purchase' && kind !== 'receipt' && vatDeductible === undefined && !isDeductible(form);
  return html`<div class="acc-fields">
    ${selectField('acc-man-pay-status', 'حالة السداد', PAYMENT_STATUSES, form.paymentStatus, (paymentStatus) => change({ paymentStatus }))}
    ${
      form.paymentStatus === 'partial'
        ? html`<div id="acc-man-paid-wrap">${textField('acc-man-paid-amt', 'المبلغ المسدد (ج.م)', form.paidAmount, (paidAmount) => change({ paidAmount: withoutThousands(paidAmount) }), { ltr: true, figure: TYPED_MONEY, isRequired: true })}</div>`
        : nothing
    }
    ${selectField('acc-man-pay-method', 'طريقة الدفع', PAYMENT_METHODS, form.paymentMethod, (paymentMethod) => change({ paymentMethod }))}
    <div class="two">${textField('acc-man-notes', 'ملاحظات محاسبية', form.notes, (notes) => change({ notes }), { hint: 'رقم الشهادة أو ملاحظات' })}</div>
    <label class="tick all">
      <input type="checkbox" id="acc-man-vat-deduct" .checked=${isDeductible(form)} @change=${tickVat} />
      <span>قابلة لخصم ضريبة المدخلات (للمشتريات والاستيراد في نموذج 10)</span>
    </label>
    ${
      isWithoutNumber
        ? html`<p id="acc-man-vat-hint" class="note all">من غير رقم المورد الضريبي، ضريبة الشراء بتتحسب من التكلفة ومش بتتخصم في إقرارك. اكتب رقمه فوق وهتتعلّم لوحدها.</p>`
        : nothing
    }
  </div>`;
}
