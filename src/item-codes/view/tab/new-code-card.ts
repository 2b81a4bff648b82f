/*
 * Draws the card for registering an item of the owner's own: the classification search on top and
 * the form for the new code below. The two don't talk to each other directly but share the
 * NewCode, which receives the picked hit and holds the form's values, message and busy state.
 * Inputs write into it through `set`, and each paint reads them back from `newCode.form`. The
 * buttons then verify, register or keep the code here.
 */
import { formatNum } from '../../../connect/times';
import { getStats } from '../../../documents/catalog/installed';
import { getAllUnits } from '../../../documents/catalog/units';
import { outsideLink } from '../../../navigation/view/links';
import { TAX_PORTAL } from '../../../shared/settings';
import { cardHead } from '../../../shared/view/card';
import { field, noteLine } from '../../../shared/view/field';
import { keepingFocus } from '../../../shared/view/keep-focus';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { createClassification } from './classification';
import type { CodesState } from './codes-state';
import type { NewCode, NewCodeForm } from './new-code';

/** The side road: an item that no ready chain holds finds its place in the classification and gets a code. */
export function createNewCodeCard(state: CodesState, newCode: NewCode) {
  // Created once, outside the drawing function: its query, place and results live in its closure
  // and would be lost at each paint if it were made in there.
  const classification = createClassification(state, newCode);

  return (): TemplateResult => html`<section class="card" aria-labelledby="cx-man-title">
    ${cardHead({
      title: html`<span id="cx-man-title">إضافة صنف خاص وتسجيله على البوابة</span>`,
      state: html`<span id="cx-gpc-count" class="pill" data-tone="muted">أكواد GPC: ${formatNum(getStats().bricksCount)}</span>`,
      note: 'ابحث عن أقرب تصنيف عالمي (GPC) بالاسم أو الرقم، واضغط عليه عشان يتعبّى تلقائياً في النموذج تحت.',
    })}
    <div class="card-body codes-stack">${classification()} ${form(newCode)}</div>
  </section>`;
}

/**
 * Shown only while the code is being made for a product of the owner's system. The button lets go
 * of that product through `forget`, so the code can serve another item.
 */
function productLine({ external_code, then }: NonNullable<NewCode['product']>, forget: () => void) {
  return html`<p id="cx-man-product" class="codes-product">
    الكود ده للصنف «<bdi>${external_code}</bdi>» من نظامك. ${then}
    <button type="button" class="quiet small" @click=${forget}>لصنف تاني</button>
  </p>`;
}

/**
 * Keeps no state itself. Values are bound as the property `.value`, not the attribute, so what
 * NewCode puts into its form also shows in a field that was typed in before.
 */
function form(newCode: NewCode): TemplateResult {
  const { mode, parent, unit } = newCode.form;
  // Hides the brick field and its check when an existing code is reused; the brick typed so far
  // stays in the form, as the wrapper is only hidden.
  const isNew = mode === 'create';
  // Builds a text field for one key of the form: it shows `newCode.form[name]` and writes back
  // under the same key, so for 'code' a keystroke calls `set({ code: … })`. Without `dir` the
  // attribute is left out and the field follows the direction of the page.
  const text = (name: keyof NewCodeForm, id: string, label: string, placeholder: string, dir?: 'ltr') =>
    field({
      id,
      label,
      control: html`<input
        id=${id}
        autocomplete="off"
        dir=${dir ?? nothing}
        placeholder=${placeholder}
        .value=${newCode.form[name]}
        @input=${(event: Event) => newCode.set({ [name]: (event.target as HTMLInputElement).value })}
      />`,
    });
  const select = (event: Event) => (event.target as HTMLSelectElement).value;
  // Only the register button submits; the others have type "button", or a click on them would
  // register the code as well. `keepingFocus` returns a function, which is why it is called at
  // once here but handed over as it is to the verify button. `busy` names one action at a time,
  // and each of these two buttons is disabled only by its own.
  return html`<form
    class="codes-form"
    aria-labelledby="cx-man-form-title"
    @submit=${(event: SubmitEvent) => {
      event.preventDefault();
      void keepingFocus(() => newCode.register())();
    }}
  >
    <h3 id="cx-man-form-title">بيانات الصنف الجديد</h3>
    ${newCode.product ? productLine(newCode.product, () => newCode.forgetProduct()) : nothing}
    ${field({
      id: 'cx-man-mode',
      label: 'نوع الإضافة',
      control: html`<select
        id="cx-man-mode"
        @change=${(event: Event) => newCode.set({ mode: select(event) as NewCodeForm['mode'] })}
      >
        <option value="create" .selected=${isNew}>إنشاء كود EGS جديد لشركتي</option>
        <option value="usage" .selected=${!isNew}>إعادة استخدام كود عالمي GS1 / EGS موجود</option>
      </select>`,
    })}
    <div id="cx-man-parent-wrap" class="codes-parent" ?hidden=${!isNew}>
      ${field({
        id: 'cx-man-parent',
        label: 'التصنيف العالمي (GPC Brick — 8 أرقام)',
        control: html`<input
          id="cx-man-parent"
          dir="ltr"
          inputmode="numeric"
          autocomplete="off"
          placeholder="10007582"
          .value=${parent}
          @input=${(event: Event) => newCode.set({ parent: (event.target as HTMLInputElement).value })}
        />`,
      })}
      <button
        type="button"
        id="cx-man-verify-brick"
        ?disabled=${newCode.busy === 'verify'}
        @click=${keepingFocus(() => newCode.verify())}
      >تحقق على البوابة</button>
    </div>
    ${text('name_ar', 'cx-man-name-ar', 'اسم الصنف بالعربي', 'مثال: استضافة مواقع شهرية')}
    ${text('name_en', 'cx-man-name-en', 'اسم الصنف بالإنجليزي', 'e.g. Web hosting monthly', 'ltr')}
    ${text('code', 'cx-man-code', 'الكود الداخلي أو كود GS1 (سيبه فاضي للترقيم التلقائي)', 'تلقائي (1001…) أو 6221000000017', 'ltr')}
    ${field({
      id: 'cx-man-unit',
      label: `وحدة القياس المعتمدة (وحدات ETA: ${getAllUnits().length})`,
      control: html`<select id="cx-man-unit" @change=${(event: Event) => newCode.set({ unit: select(event) })}>
        ${getAllUnits().map(({ code, label }) => html`<option value=${code} .selected=${code === unit}>${label}</option>`)}
      </select>`,
    })}
    <div class="codes-actions">
      <button id="cx-man-register-portal" class="primary" ?disabled=${newCode.busy === 'register'}>
        إضافة وتسجيل على البوابة الآن
      </button>
      <button type="button" id="cx-man-save-local" @click=${() => newCode.keepHere()}>
        حفظ محلياً فقط (مسجل مسبقاً)
      </button>
      ${noteLine({ id: 'cx-man-status', ...newCode.message })}
      ${newCode.needsPortal ? outsideLink(TAX_PORTAL.origin, 'افتح البوابة') : nothing}
    </div>
  </form>`;
}
