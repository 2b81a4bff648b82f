import { counted, INVOICES } from '../../../shared/arabic-count';
import type { TemplateResult } from '../../../shared/view/render';
import { html } from '../../../shared/view/render';
import { send } from '../../../shared/view/send';
import { announce } from '../../../shared/view/status-line';
import { errorText } from '../../error-texts';
import { formControls } from '../form-controls';
import { DOC_KIND_CHOICES, subtypeChoices, TAX_TYPE_CHOICES } from './tax-choices';

type DocKind = 'invoice' | 'receipt' | 'auto';

const FIELDS: readonly (readonly [string, string])[] = [
  ['services', 'خدمات واستضافة'],
  ['retail', 'تجارة وتجزئة'],
  ['food', 'أغذية ومشروبات'],
];
/** Where the choices apply, for an account that keeps its invoices on this device and for any other. */
const ON_DEVICE =
  'بيتطبّقوا على ملفات Excel اللي بترفعها وعلى الأصناف الخاصة اللي بتضيفها. فواتير Odoo وWooCommerce بتيجي بنوعها وضريبتها من نظامك.';
const ON_SERVER = 'بيتطبّقوا على الأصناف الخاصة اللي بتضيفها من هنا. فواتيرك بتيجي بنوعها وضريبتها من نظامك.';
const CODE_HINT =
  'لو الكود لسه بيتراجع على البوابة بنوقف الفاتورة مؤقتاً في الطابور ومش بنستخدم أي كود GS1 مؤقت.';

/** The tax and the kind of document of lines that name none, and an item code approved by hand. */
export function createTaxDefaults(paint: () => void) {
  const form = { type: 'T1', subtype: 'V009', kind: 'invoice', field: 'services', code: '' };
  let codeLine = CODE_HINT;

  async function save(): Promise<void> {
    const { type: tax_type, subtype: tax_subtype } = form;
    const settings = { tax_type, tax_subtype, doc_kind: form.kind as DocKind };
    const answer = await send('local-settings-set', { settings });
    // A choice that was not kept must not look as if it was.
    if (!answer?.ok) announce(errorText(answer ?? { error: 'SERVER_UNREACHABLE' }), 'bad');
  }
  const changed = () => {
    // Each tax has subtypes of its own.
    const known = subtypeChoices(form.type).map(([code]) => code);
    if (!known.includes(form.subtype)) form.subtype = known[0] ?? 'V009';
    paint();
    void save();
  };
  const setKind = (kind: DocKind) => {
    form.kind = kind;
    changed();
  };

  async function approveCode(): Promise<void> {
    const code = form.code.trim();
    if (!code) return tellCode('اكتب كود EGS أو GPC الأول.');
    const answer = await send('local-item-code-op', {
      op: 'approve',
      egs_code: code,
      tax_type: form.type,
      tax_subtype: form.subtype,
      doc_kind: form.kind,
    });
    tellCode(answer?.ok ? `تم اعتماد كود الصنف ${code} محلياً ✓` : `تعذّر حفظ كود الصنف. ${errorText(answer)}`);
  }
  async function hold(): Promise<void> {
    const code = form.code.trim();
    const answer = await send('local-item-code-op', { op: 'hold', code });
    if (!answer?.ok) return tellCode('تعذّر تعليق الفواتير.');
    const held = 'held_count' in answer ? answer.held_count : 0;
    tellCode(
      held
        ? `علّقنا ${counted(held, INVOICES)} لحد ما الضرائب توافق على الكود.`
        : `مفيش فاتورة في الطابور ${code ? 'بالكود ده' : 'من غير كود'}.`,
    );
  }
  const tellCode = (text: string) => {
    codeLine = text;
    paint();
  };

  const defaults = formControls(() => form, changed);
  const codes = formControls(() => form, paint);

  return {
    /** Shows what is stored: a change of one control saves all three. */
    async load(): Promise<void> {
      const answer = await send('local-settings-get');
      if (!answer?.ok) return;
      const { tax_type, tax_subtype, doc_kind } = answer.settings;
      Object.assign(form, { type: tax_type, subtype: tax_subtype, kind: doc_kind });
      paint();
    },
    template: (
      isLocal: boolean,
    ): TemplateResult => html`<section class="settings-part" aria-labelledby="cx-tax-part">
      <h4 id="cx-tax-part">1. الضريبة الافتراضية ونوع المستند</h4>
      <div class="settings-grid">
        ${defaults.choice('type', 'cx-tax-type', 'نوع الضريبة (ETA T1–T20)', TAX_TYPE_CHOICES)}
        ${defaults.choice('subtype', 'cx-tax-subtype', 'النوع الفرعي للضريبة', subtypeChoices(form.type))}
      </div>
      <p>نوع المستند الافتراضي للحساب (يدعم العمل المزدوج شركات + أفراد)</p>
      <div class="segments settings-kinds" role="group" aria-label="نوع المستند">
        ${DOC_KIND_CHOICES.map(
          ([kind, text]) => html`<button
            type="button"
            id="cx-doc-kind-${kind}"
            aria-pressed=${kind === form.kind}
            @click=${() => setKind(kind)}
          >${text}</button>`,
        )}
      </div>
      <div class="settings-grid">
        ${defaults.choice(
          'kind',
          'cx-map-doc-kind',
          'نوع المستند المطبّق عند ربط الأنظمة',
          DOC_KIND_CHOICES.map(([kind, , text]) => [kind, text]),
        )}
      </div>
      <p class="note">${isLocal ? ON_DEVICE : ON_SERVER}</p>
    </section>`,
    codeSection: (): TemplateResult => html`<details class="settings-fold">
      <summary>اختيار كود الصنف الافتراضي السريع (خيار متقدم)</summary>
      <div class="settings-grid">
        ${codes.choice('field', 'cx-code-step1', '1. اختار المجال', FIELDS)}
        ${codes.text('code', 'cx-code-step2', '2. كود EGS أو GPC', { placeholder: 'EG-123456789-1001' })}
      </div>
      <div class="row">
        <button type="button" id="cx-code-step3" @click=${approveCode}>3. اعتماد كود الصنف</button>
        <button type="button" id="cx-code-hold-btn" @click=${hold}>تعليق لحين موافقة الضرائب</button>
      </div>
      <p id="cx-code-step-msg" class="note" role="status">${codeLine}</p>
    </details>`,
  };
}
