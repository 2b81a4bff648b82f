/*
 * Runs the dialog that corrects one item of the queue. open() turns the item into form values, has
 * the caller paint and then opens the dialog, so the caller's paint must render template(). A
 * submit is turned into a patch against the item and sent to the worker, and the dialog closes
 * only on an ok answer. The item, the error and the saving flag are shared through the closure,
 * and a paint() follows when they change.
 */
import { keyed } from 'lit-html/directives/keyed.js';
import type { QueueItem } from '../../../runner/queue-records';
import { closeDialog, dialog, openDialog } from '../../../shared/view/dialog';
import { field, noteLine } from '../../../shared/view/field';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { errorText, send } from '../../../shared/view/send';
import {
  BUYER_TYPES,
  type Choice,
  DOCUMENT_KINDS,
  type EditForm,
  type EditLine,
  editForm,
  editPatch,
} from '../../queue/edit-form';
import './edit-dialog.css';

const DIALOG = 'inv-edit-modal';
/**
 * The save button stands among the dialog's actions, outside the form; its form attribute ties it
 * to this id.
 */
const FORM = 'inv-edit-form';

export interface EditDialog {
  template(): TemplateResult | typeof nothing;
  open(item: QueueItem): void;
}

/** Corrects an invoice before it is approved. Saving changes nothing that the owner left alone. */
export function createEditDialog(paint: () => void): EditDialog {
  // Each opening makes a new object, and keyed() compares by identity, so the form is built anew
  // even for the same item. It stays set after the dialog has closed.
  let editing: { item: QueueItem; form: EditForm } | null = null;
  let error = '';
  let saving = false;

  const save = async (event: SubmitEvent) => {
    event.preventDefault();
    // saving stays true until the worker answers, so a second submit in between is dropped.
    if (!editing || saving) return;
    const { item } = editing;
    // Read before the await, because currentTarget is null once the event has been dispatched.
    const patch = editPatch(item, new FormData(event.currentTarget as HTMLFormElement));
    saving = true;
    paint();
    const answer = await send('local-invoice-edit', { id: item.id, patch });
    saving = false;
    error = answer?.ok ? '' : `تعذّر حفظ التعديل (${errorText(answer)}).`;
    paint();
    // After a failure the dialog stays open with the error. editing is still the same object, so
    // the form keeps what was typed.
    if (!error) closeDialog(DIALOG);
  };

  return {
    template: () =>
      editing
        ? dialog({
            id: DIALOG,
            shape: 'wide',
            title: html`<span id="inv-edit-title">تعديل الفاتورة <bdi>${editing.item.internal_id}</bdi> قبل الاعتماد</span>`,
            // Each opening starts from the invoice, not from what was typed the last time.
            body: html`${keyed(editing, form(editing.form, save))}`,
            actions: html`${noteLine({ id: 'inv-edit-err', text: error, tone: 'bad' })}
              <button type="button" id="inv-edit-cancel" @click=${() => closeDialog(DIALOG)}>إلغاء</button>
              <button form=${FORM} class="primary" ?disabled=${saving}>حفظ التعديلات على الفاتورة</button>`,
          })
        : nothing,
    open(item) {
      editing = { item, form: editForm(item) };
      error = '';
      // Paint first: until editing is set, template() gives nothing, so at the first opening there
      // would be no dialog to open.
      paint();
      openDialog(DIALOG);
    },
  };
}

/**
 * The values are bound as attributes, which set only what an input starts with. A repaint for
 * saving or an error therefore doesn't overwrite the owner's typing.
 */
function form(values: EditForm, save: (event: SubmitEvent) => unknown): TemplateResult {
  return html`<form id=${FORM} class="edit-form" @submit=${save}>
    <div class="edit-fields">
      ${choice('inv-edit-dockind', 'نوع المستند', 'docKind', DOCUMENT_KINDS, values.docKind)}
      ${choice('inv-edit-btype', 'نوع المشتري', 'buyerType', BUYER_TYPES, values.buyerType)}
      ${choice('inv-edit-wht', 'نسبة خصم المنبع (T4)', 'withholding', values.withholding.choices, values.withholding.chosen)}
      ${text('inv-edit-bname', 'اسم المشتري', 'buyerName', values.buyerName)}
      ${field({
        id: 'inv-edit-bid',
        label: 'الرقم الضريبي (9) أو القومي (14)',
        control: html`<input
          id="inv-edit-bid"
          name="buyerId"
          dir="ltr"
          autocomplete="off"
          placeholder="9 أرقام للشركة أو 14 للفرد"
          value=${values.buyerId}
        />`,
      })}
    </div>
    <div id="inv-edit-lines">${values.lines.map(lineFields)}</div>
  </form>`;
}

/**
 * The lines share their field names, so FormData holds several values under one name, in the order
 * of the lines. Only the ids carry the index: the second line has index 1, the id inv-edit-price-1
 * and the legend #2.
 */
function lineFields(
  { description, itemCode, quantity, unitPrice, tax }: EditLine,
  index: number,
): TemplateResult {
  const id = (name: string) => `inv-edit-${name}-${index}`;
  return html`<fieldset>
    <legend>بند #${index + 1}</legend>
    ${text(id('description'), 'الوصف', 'description', description)}
    ${field({
      id: id('code'),
      label: 'كود الصنف (EGS / GS1)',
      control: html`<input id=${id('code')} name="itemCode" dir="ltr" autocomplete="off" value=${itemCode} />`,
    })}
    ${number(id('quantity'), 'الكمية', 'quantity', quantity)}
    ${number(id('price'), 'سعر الوحدة (جم)', 'unitPrice', unitPrice)}
    ${choice(id('tax'), 'الضريبة', 'tax', tax.choices, tax.chosen)}
  </fieldset>`;
}

function text(id: string, label: string, name: string, value: string): TemplateResult {
  return field({
    id,
    label,
    control: html`<input id=${id} name=${name} autocomplete="off" value=${value} />`,
  });
}

/**
 * Without step="any" the browser would hold the input to whole steps and refuse to submit a
 * quantity such as 2.5.
 */
function number(id: string, label: string, name: string, value: number): TemplateResult {
  return field({
    id,
    label,
    control: html`<input id=${id} name=${name} type="number" step="any" dir="ltr" value=${value} />`,
  });
}

/**
 * chosen should be the value of one of the choices; if none matches, the browser selects the
 * first.
 */
function choice(
  id: string,
  label: string,
  name: string,
  choices: readonly Choice[],
  chosen: string,
): TemplateResult {
  return field({
    id,
    label,
    control: html`<select id=${id} name=${name}>
      ${choices.map(
        (option) =>
          html`<option value=${option.value} ?selected=${option.value === chosen}>${option.text}</option>`,
      )}
    </select>`,
  });
}
