/*
 * Keeps one form for two things that are saved together: the point of sale, of which there is one,
 * and the rule of the system picked in the list. `load` fetches both and fills the form; picking a
 * system copies its rule from `rules` into the form; `save` sends the point of sale with that one
 * rule and takes back the whole set of rules. The controls write straight into `form`, and
 * `template` reads it at each paint.
 */
import type { ConnectorRule } from '../../../queue/records';
import type { Tone } from '../../../shared/tone';
import { digitsOf } from '../../../shared/typed-figure';
import { pointTo } from '../../../shared/view/field';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { send } from '../../../shared/view/send';
import { formControls } from '../form-controls';
import { RULE_KIND_CHOICES, RULE_TAX_CHOICES, SOURCE_CHOICES } from './tax-choices';

/**
 * Tells the owner which of these choices have an effect so far.
 */
const RULES_NOTE =
  'الاعتماد التلقائي بيشتغل لما تكون طريقة التوقيع «توقيع تلقائي فوري». نوع المستند والضريبة بيتحفظوا، بس لسه مش بيغيّروا الفواتير.';
/**
 * What the form shows for a system without a saved rule. `tax` joins type and subtype with a
 * colon, so that one list can offer both.
 */
const NO_RULE = { kind: 'auto', tax: 'T1:V009', auto: false };

/** The point of sale that e-receipts come from, and what holds for the invoices of each system. */
export function createPosRules(paint: () => void) {
  // `source` picks the rule that `kind`, `tax` and `auto` belong to; the first three fields are
  // the same for every system.
  const form = { branch: '', serial: '', activity: '', source: 'odoo', ...NO_RULE };
  // The rules as the last successful answer gave them, by system; what is typed but not saved is
  // in `form` alone.
  let rules: Readonly<Record<string, ConnectorRule>> = {};
  let message: { text: string; tone: Tone } | null = null;

  // Replaces the three rule fields with the saved ones, or with the defaults where a part is
  // missing. A rule of just { tax_subtype: 'V001' } would give kind auto, tax T1:V001 and auto
  // false. Automatic approval is on for a stored `true` and nothing else.
  function showRule(): void {
    const rule = Object.hasOwn(rules, form.source) ? rules[form.source] : undefined;
    const { doc_kind = 'auto', tax_type = 'T1', tax_subtype = 'V009', auto_approve } = rule ?? {};
    Object.assign(form, { kind: doc_kind, tax: `${tax_type}:${tax_subtype}`, auto: auto_approve === true });
    paint();
  }

  async function save(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    // Empty is allowed, since the whole group is optional; otherwise it takes exactly four digits,
    // so 471 stops here and nothing is sent.
    if (!/^(\d{4})?$/.test(digitsOf(form.activity))) {
      message = { text: 'كود النشاط لازم يكون 4 أرقام.', tone: 'bad' };
      // Paints first, so that the message is in the page when the field is pointed to it.
      paint();
      return pointTo(document.getElementById('cx-pos-activity'), 'cx-pos-rules-msg');
    }
    // A pair that the list does not offer falls back to T1:V009, which the next line splits into
    // T1 and V009.
    const pair = RULE_TAX_CHOICES.some(([tax]) => tax === form.tax) ? form.tax : NO_RULE.tax;
    const [tax_type, tax_subtype] = pair.split(':');
    const answer = await send('local-pos-rules-set', {
      pos: {
        branch_code: form.branch.trim(),
        device_serial: form.serial.trim(),
        activity_code: form.activity.trim(),
      },
      source: form.source,
      rule: {
        doc_kind: form.kind as ConnectorRule['doc_kind'],
        tax_type,
        tax_subtype,
        auto_approve: form.auto,
      },
    });
    // A failed save leaves `rules` and the typed values as they were, so the owner can press
    // again.
    if (answer?.ok) rules = answer.rules;
    message = answer?.ok
      ? { text: 'تم حفظ إعدادات الإيصال الإلكتروني وقواعد الربط ✓', tone: 'ok' }
      : { text: 'تعذّر حفظ الإعدادات.', tone: 'bad' };
    paint();
  }

  const { text, choice, tick } = formControls(
    () => form,
    paint,
    () => {
      // The message speaks of what was saved or refused before, so the first letter typed takes it
      // away.
      message = null;
      paint();
    },
  );
  // A second set of controls over the same form: its repaint is `showRule`, so a new system brings
  // its own rule into the form before anything is painted. Unsaved changes to the former system's
  // rule are replaced.
  const sources = formControls(() => form, showRule);

  return {
    async load(): Promise<void> {
      const answer = await send('local-pos-rules-get');
      // Without a good answer the form keeps what it shows.
      if (!answer?.ok) return;
      const { branch_code = '', device_serial = '', activity_code = '' } = answer.settings.pos ?? {};
      Object.assign(form, { branch: branch_code, serial: device_serial, activity: activity_code });
      rules = answer.rules;
      message = null;
      // Comes last, because it reads the new `rules` for the system still picked, and it also
      // paints.
      showRule();
    },
    template: (): TemplateResult => html`<form class="settings-body" novalidate @submit=${save}>
      <section id="cx-pos-settings" class="settings-part" aria-labelledby="cx-pos-part">
        <h4 id="cx-pos-part">2. إعدادات الإيصال الإلكتروني (نقطة البيع POS — B2C)</h4>
        <div class="settings-grid">
          ${text('branch', 'cx-pos-branch', 'كود الفرع', { placeholder: '0' })}
          ${text('serial', 'cx-pos-serial', 'سيريال جهاز POS المسجل', { placeholder: 'POS-001' })}
          ${text('activity', 'cx-pos-activity', 'كود النشاط (4 أرقام)', { placeholder: '4711' })}
        </div>
      </section>
      <section class="settings-part" aria-labelledby="cx-rules-part">
        <h4 id="cx-rules-part">3. قواعد مخصصة لكل نظام ربط (Odoo / WooCommerce / Excel / API)</h4>
        <div class="settings-grid">
          ${sources.choice('source', 'cx-rule-source', 'النظام', SOURCE_CHOICES)}
          ${choice('kind', 'cx-rule-dockind', 'نوع المستند للنظام ده', RULE_KIND_CHOICES)}
          ${choice('tax', 'cx-rule-tax', 'ضريبة الربط الافتراضية', RULE_TAX_CHOICES)}
        </div>
        ${tick('auto', 'cx-rule-auto', 'اعتماد وتوقيع تلقائي فوري لهذا النظام (بدون مراجعة)')}
        <p class="note">${RULES_NOTE}</p>
        <div class="row">
          <button id="cx-pos-rules-save" class="primary">حفظ إعدادات الإيصال والربط</button>
          <p id="cx-pos-rules-msg" class="settings-told" role="status" data-tone=${message?.tone ?? nothing}>${message?.text}</p>
        </div>
      </section>
      </form>`,
  };
}
