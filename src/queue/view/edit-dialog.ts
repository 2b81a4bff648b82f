import { keyed } from 'lit-html/directives/keyed.js';
import { FOREIGN_ADDRESS, LOCAL_ADDRESS } from '../../documents/buyer';
import { countryChoices } from '../../documents/codes/countries';
import { isExport, taxAfter } from '../../documents/usual-tax';
import { faultText } from '../../shared/not-on-phone';
import { closeDialog, dialog, openDialog } from '../../shared/view/dialog';
import { noteLine, pointTo } from '../../shared/view/field';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { errorText, send } from '../../shared/view/send';
import { announce } from '../../shared/view/status-line';
import { BUYER_TYPES, type EditForm, editForm, editPatch, mistakeIn } from '../edit-form';
import type { InvoicePatch } from '../invoice-patch';
import { storedTable } from '../items-store';
import { portalReasons } from '../portal-reason';
import { problemText } from '../problem-texts';
import { reasonsOf } from '../reasons';
import type { QueueItem } from '../records';
import { problemsOfReference } from '../referred';
import { type TypedTotal, typedTotal } from '../source-total';
import { statusOf } from '../status';
import { choice, text, type Why } from './edit-fields';
import { editLines, type LeaveOut, totals } from './edit-lines';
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
  /** The lines that the owner takes out, by their place. */
  out: ReadonlySet<number>;
  /** As the form says by now; known once it stands, like the total. */
  isExported?: boolean;
  /** As it last followed the buyer: any other is the owner's own. */
  address?: string;
  total: TypedTotal | null;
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

  /** As it is typed by now. */
  const addUp = () => {
    const element = document.querySelector<HTMLFormElement>(`#${FORM}`);
    if (!editing || !element) return;
    followBuyer(editing, element);
    editing.total = typedTotal(editing.item, editPatch(editing.item, new FormData(element)));
    paint();
  };

  const leaveOut: LeaveOut = (out, next) => {
    if (!editing) return;
    editing.out = out;
    paint();
    addUp();
    document.getElementById(next)?.focus();
  };

  return {
    template: () =>
      editing
        ? dialog({
            id: DIALOG,
            shape: 'wide',
            title: html`<span id="inv-edit-title">تعديل الفاتورة <bdi>${editing.item.internal_id}</bdi> قبل الاعتماد</span>`,
            // Each opening starts from the invoice, not from what was typed the last time.
            body: html`${keyed(editing, form(editing, { save, addUp, leaveOut }))}`,
            actions: html`${noteLine({ id: 'inv-edit-err', text: editing.error, tone: 'bad' })}
              <button type="button" id="inv-edit-cancel" @click=${() => closeDialog(DIALOG)}>إلغاء</button>
              <button form=${FORM} class="primary" ?disabled=${editing.saving}>حفظ التعديلات على الفاتورة</button>`,
          })
        : nothing,
    async open(shown) {
      const item = (await storedItem(shown.id)) ?? shown;
      editing = { item, form: editForm(item), out: new Set(), total: null, saving: false, error: '' };
      paint();
      addUp();
      openDialog(DIALOG);
      // What the portal refused comes first.
      document.querySelector<HTMLElement>(`#${FORM} [aria-describedby]`)?.focus();
    },
  };
}

/**
 * The usual tax and the address, where the owner himself wrote the invoice: any other has what its system gave. Name or
 * number alone may have been mistyped; both together are another buyer's.
 */
function followBuyer(editing: Editing, form: HTMLFormElement): void {
  const { item, form: before } = editing;
  const { doc_kind, buyer_type, buyer_id, buyer_name } = editPatch(item, new FormData(form));
  const isExported = isExport(buyer_type, doc_kind);
  const isMoved = editing.isExported === !isExported;
  editing.isExported = isExported;
  if (item.source !== 'manual') return;
  if (isMoved)
    for (const tax of form.querySelectorAll<HTMLSelectElement>('[name="tax"]'))
      tax.value = taxAfter(tax.value, isExported);
  const isAbroad = buyer_type === 'F';
  const isAnother =
    isAbroad !== (before.buyerType === 'F') ||
    (buyer_id !== before.buyerId && buyer_name !== before.buyerName);
  const address = form.querySelector<HTMLInputElement>('[name="buyerAddress"]')!;
  if (address.value !== (editing.address ?? before.buyerAddress)) return;
  address.value = !isAnother ? before.buyerAddress : isAbroad ? FOREIGN_ADDRESS : LOCAL_ADDRESS;
  editing.address = address.value;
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
  return faultText(answer, REFUSALS.get(code) ?? `تعذّر حفظ التعديل (${problemText(code)}).`);
}

interface FormActions {
  save(event: SubmitEvent): unknown;
  addUp(): void;
  leaveOut: LeaveOut;
}

function form(
  { item, form: values, out, total }: Editing,
  { save, addUp, leaveOut }: FormActions,
): TemplateResult {
  const reasons = portalReasons(item);
  const why: Why = (id) =>
    reasons
      .filter((reason) => reason.field === id)
      .map(({ text }) => text)
      .join(' · ');
  const held = heldText(item);
  const {
    docKind,
    buyerType,
    withholding,
    buyerName,
    buyerId,
    buyerCountry,
    buyerAddress,
    references,
    lines,
  } = values;
  return html`<form id=${FORM} class="edit-form" @submit=${save} @input=${addUp}>
    ${held ? html`<p class="note" data-tone="bad">${held}</p>` : nothing}
    ${why('') ? html`<p class="note" data-tone="bad">سبب رفض البوابة: <bdi>${why('')}</bdi></p>` : nothing}
    <div class="edit-fields">
      ${choice('inv-edit-dockind', 'نوع المستند', 'docKind', docKind.choices, docKind.chosen, why, true)}
      ${choice('inv-edit-btype', 'نوع العميل', 'buyerType', BUYER_TYPES, buyerType, why)}
      ${choice('inv-edit-wht', 'نسبة الخصم تحت حساب الضريبة (T4)', 'withholding', withholding.choices, withholding.chosen, why)}
      ${text('inv-edit-bname', 'اسم العميل', 'buyerName', buyerName, why)}
      ${text('inv-edit-bid', 'الرقم الضريبي (9) أو القومي (14)', 'buyerId', buyerId, why, {
        isCode: true,
        placeholder: '9 أرقام للشركة أو 14 للفرد',
      })}
      ${choice('inv-edit-bcountry', 'دولة العميل', 'buyerCountry', countryChoices(), buyerCountry, why)}
      ${text('inv-edit-baddr', 'عنوان العميل', 'buyerAddress', buyerAddress, why)}
      ${references.map((reference, index) => referenceField(reference, index, item))}
    </div>
    <div id="inv-edit-lines">${editLines(lines, out, why, leaveOut)}</div>
    ${total ? totals(item, total) : nothing}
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
  const why = () => problemsOfReference(item).map(problemText).join('، ');
  const label = 'رقم الفاتورة الأصلية على البوابة (UUID)';
  return text(`inv-edit-ref-${index}`, label, 'reference', reference, why, { isCode: true });
}
