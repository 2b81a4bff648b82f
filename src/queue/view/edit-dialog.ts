import { keyed } from 'lit-html/directives/keyed.js';
import { countryChoices } from '../../documents/codes/countries';
import type { Choice } from '../../shared/choice';
import { TYPED_FIGURE, TYPED_FIGURE_ABOVE_0 } from '../../shared/typed-figure';
import { closeDialog, dialog, openDialog } from '../../shared/view/dialog';
import { field, noteLine, pointTo } from '../../shared/view/field';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { errorText, send } from '../../shared/view/send';
import { announce } from '../../shared/view/status-line';
import { BUYER_TYPES, type EditForm, type EditLine, editForm, editPatch, mistakeIn } from '../edit-form';
import type { InvoicePatch } from '../invoice-patch';
import { storedTable } from '../items-store';
import { portalReasons } from '../portal-reason';
import { problemText } from '../problem-texts';
import { reasonsOf } from '../reasons';
import type { QueueItem } from '../records';
import { problemsOfReference } from '../referred';
import { statusOf } from '../status';
import './edit-dialog.css';

const DIALOG = 'inv-edit-modal';
const FORM = 'inv-edit-form';

const REFUSALS: ReadonlyMap<string, string> = new Map([
  ['CANNOT_EDIT_AFTER_SUBMIT', 'التعديل ماتحفظش: المستند اتبعت للبوابة أو بيتبعت دلوقتي.'],
  ['ITEM_NOT_FOUND', 'التعديل ماتحفظش: الفاتورة مبقتش في الطابور.'],
]);

export interface EditDialog {
  template(): TemplateResult | typeof nothing;
  open(item: QueueItem): Promise<void>;
}

interface Editing {
  item: QueueItem;
  form: EditForm;
  saving: boolean;
  error: string;
}

/**
 * Corrects an invoice before it is approved. Saving changes nothing that the owner left alone.
 */
export function createEditDialog(paint: () => void, onSaved: (item: QueueItem) => void): EditDialog {
  let editing: Editing | null = null;

  const save = async (event: SubmitEvent) => {
    event.preventDefault();
    const opened = editing;
    if (!opened || opened.saving) return;
    const { item } = opened;
    const element = event.currentTarget as HTMLFormElement;
    const patch = editPatch(item, new FormData(element));
    const mistake = mistakeIn(patch);
    opened.error = mistake?.text ?? '';
    opened.saving = !mistake;
    paint();
    if (mistake) return pointTo(document.getElementById(mistake.field), 'inv-edit-err');
    opened.error = isSameDocument(item, await storedItem(item.id))
      ? await problemOfSaving(item.id, patch)
      : 'الفاتورة اتغيرت من ساعة ما فتحتها. اقفل التعديل وافتحه تاني.';
    opened.saving = false;
    paint();
    // By now the owner may have closed the dialog, or opened it for another invoice.
    const isInSight = element.checkVisibility();
    if (!opened.error) onSaved((await storedItem(item.id)) ?? item);
    if (isInSight && !opened.error) closeDialog(DIALOG);
    if (!isInSight && opened.error) announce(opened.error, 'bad');
  };

  return {
    template: () =>
      editing
        ? dialog({
            id: DIALOG,
            shape: 'wide',
            title: html`<span id="inv-edit-title">تعديل الفاتورة <bdi>${editing.item.internal_id}</bdi> قبل الاعتماد</span>`,
            // Each opening starts from the invoice, not from what was typed the last time.
            body: html`${keyed(editing, form(editing, save))}`,
            actions: html`${noteLine({ id: 'inv-edit-err', text: editing.error, tone: 'bad' })}
              <button type="button" id="inv-edit-cancel" @click=${() => closeDialog(DIALOG)}>إلغاء</button>
              <button form=${FORM} class="primary" ?disabled=${editing.saving}>حفظ التعديلات على الفاتورة</button>`,
          })
        : nothing,
    async open(shown) {
      const item = (await storedItem(shown.id)) ?? shown;
      editing = { item, form: editForm(item), saving: false, error: '' };
      paint();
      openDialog(DIALOG);
      // What the portal refused comes first.
      document.querySelector<HTMLElement>(`#${FORM} [aria-describedby]`)?.focus();
    },
  };
}

/** The page's own copy may lag behind what was written just before a press. */
async function storedItem(id: string): Promise<QueueItem | undefined> {
  return (await storedTable().catch(() => undefined))?.[id];
}

/** The patch holds the whole invoice: what another page or the worker changed meanwhile would be undone. */
function isSameDocument(opened: QueueItem, stored: QueueItem | undefined): boolean {
  return JSON.stringify(opened.document) === JSON.stringify(stored?.document);
}

async function problemOfSaving(id: string, patch: InvoicePatch): Promise<string> {
  const answer = await send('local-invoice-edit', { id, patch });
  if (answer?.ok) return '';
  const code = errorText(answer);
  return REFUSALS.get(code) ?? `تعذّر حفظ التعديل (${problemText(code)}).`;
}

/** What the portal said of a field, by the field's id; what it said of none stands under an empty text. */
type Why = (id: string) => string;

function form({ item, form: values }: Editing, save: (event: SubmitEvent) => unknown): TemplateResult {
  const reasons = portalReasons(item);
  const why: Why = (id) =>
    reasons
      .filter((reason) => reason.field === id)
      .map(({ text }) => text)
      .join(' · ');
  const held = heldText(item);
  const { docKind, buyerType, withholding, buyerName, buyerId, buyerCountry, references, lines } = values;
  return html`<form id=${FORM} class="edit-form" @submit=${save}>
    ${held ? html`<p class="note" data-tone="bad">${held}</p>` : nothing}
    ${why('') ? html`<p class="note" data-tone="bad">سبب رفض البوابة: <bdi>${why('')}</bdi></p>` : nothing}
    <div class="edit-fields">
      ${choice('inv-edit-dockind', 'نوع المستند', 'docKind', docKind.choices, docKind.chosen, why, true)}
      ${choice('inv-edit-btype', 'نوع العميل', 'buyerType', BUYER_TYPES, buyerType, why)}
      ${choice('inv-edit-wht', 'نسبة الخصم تحت حساب الضريبة (T4)', 'withholding', withholding.choices, withholding.chosen, why)}
      ${text('inv-edit-bname', 'اسم العميل', 'buyerName', buyerName, why)}
      ${judged(
        'inv-edit-bid',
        'الرقم الضريبي (9) أو القومي (14)',
        why,
        (told) => html`<input
        id="inv-edit-bid"
        name="buyerId"
        dir="ltr"
        autocomplete="off"
        placeholder="9 أرقام للشركة أو 14 للفرد"
        aria-describedby=${told}
        value=${buyerId}
      />`,
      )}
      ${choice('inv-edit-bcountry', 'دولة العميل', 'buyerCountry', countryChoices(), buyerCountry, why)}
      ${references.map((reference, index) => referenceField(reference, index, item))}
    </div>
    <div id="inv-edit-lines">${lines.map((line, index) => lineFields(line, index, why))}</div>
  </form>`;
}

/** What holds the invoice back, but for what stands at its own field. */
function heldText(item: QueueItem): string {
  const atField = problemsOfReference(item);
  const problems = item.problems?.filter((code) => !atField.includes(code)) ?? [];
  if (!problems.length) return '';
  const rest = { ...item, problems };
  return reasonsOf(rest, statusOf(rest))
    .map(({ text }) => text)
    .join('، ');
}

/** The portal knows the invoice of a note by the id that it gave it. */
function referenceField(reference: string, index: number, item: QueueItem): TemplateResult {
  const id = `inv-edit-ref-${index}`;
  return judged(
    id,
    'رقم الفاتورة الأصلية على البوابة (UUID)',
    () => problemsOfReference(item).map(problemText).join('، '),
    (told) => html`<input
      id=${id}
      name="reference"
      dir="ltr"
      autocomplete="off"
      aria-describedby=${told}
      value=${reference}
    />`,
  );
}

function lineFields(
  { description, itemCode, quantity, unitPrice, tax }: EditLine,
  index: number,
  why: Why,
): TemplateResult {
  const id = (name: string) => `inv-edit-${name}-${index}`;
  return html`<fieldset>
    <legend>بند #${index + 1}</legend>
    ${text(id('description'), 'الوصف', 'description', description, why)}
    ${judged(
      id('code'),
      'كود الصنف (EGS / GS1)',
      why,
      (told) => html`<input
      id=${id('code')}
      name="itemCode"
      dir="ltr"
      autocomplete="off"
      aria-describedby=${told}
      value=${itemCode}
    />`,
    )}
    ${figure(id('quantity'), 'الكمية', 'quantity', quantity, why, TYPED_FIGURE_ABOVE_0)}
    ${figure(id('price'), 'سعر الوحدة (ج.م)', 'unitPrice', unitPrice, why)}
    ${choice(id('tax'), 'الضريبة', 'tax', tax.choices, tax.chosen, why)}
  </fieldset>`;
}

/** A field with what the portal said of it; the control names the line that says it. */
function judged(
  id: string,
  label: string,
  why: Why,
  control: (told: string | typeof nothing) => TemplateResult,
): TemplateResult {
  const said = why(id);
  const note = { id: `${id}-why`, text: said, tone: 'bad' as const };
  return field({ id, label, control: control(said ? note.id : nothing), ...(said && { note }) });
}

function text(id: string, label: string, name: string, value: string, why: Why): TemplateResult {
  return judged(
    id,
    label,
    why,
    (told) =>
      html`<input id=${id} name=${name} autocomplete="off" aria-describedby=${told} value=${value} />`,
  );
}

/** Never empty: no figure is made up for one that the owner took out. */
function figure(id: string, label: string, name: string, value: number, why: Why, pattern = TYPED_FIGURE) {
  return judged(
    id,
    label,
    why,
    (told) => html`<input
      id=${id}
      name=${name}
      inputmode="decimal"
      pattern=${pattern}
      title="رقم زي 1250.75، من غير فواصل"
      required
      dir="ltr"
      autocomplete="off"
      aria-describedby=${told}
      value=${value}
    />`,
  );
}

function choice(
  id: string,
  label: string,
  name: string,
  choices: readonly Choice[],
  chosen: string,
  why: Why,
  isFirst = false,
): TemplateResult {
  return judged(
    id,
    label,
    why,
    (told) => html`<select id=${id} name=${name} aria-describedby=${told} ?autofocus=${isFirst}>
      ${choices.map(
        (option) =>
          html`<option value=${option.value} ?selected=${option.value === chosen}>${option.text}</option>`,
      )}
    </select>`,
  );
}
