import { ref } from 'lit-html/directives/ref.js';
import { noteName } from '../../documents/note';
import { receiptUrl } from '../../portal/calls/portal-tabs';
import { icon } from '../../shared/view/icon';
import { keepFocus } from '../../shared/view/keep-focus';
import { menu } from '../../shared/view/menu';
import { pill } from '../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { currencyOf, formatDate, formatMoney, NOTHING } from '../amounts';
import { buyerName, canEdit, canRetry, canSelect } from '../item';
import { isEndedByRejecting, isMendedByEditing } from '../mending';
import { needsNewNumber, portalReasons } from '../portal-reason';
import type { QueueItem } from '../records';
import { canReject, isUnderWay, type QueueRow } from '../table';
import { changedSource } from './changed-source';
import { invoiceDetail } from './invoice-detail';
import { lostInvoice } from './lost-invoice';
import type { QueueControl } from './queue-control';

export const COLUMNS = 7;

/** Writing and showing single invoices is another area's work; the page's entry gives it. */
export interface InvoiceActions {
  write(): unknown;
  copy(item: QueueItem): unknown;
  /** Copies one that can't go itself any more: the copy stands for its sale. */
  replace(item: QueueItem): unknown;
  /** Writes a credit note for one that the portal has. */
  credit(item: QueueItem): unknown;
  print(item: QueueItem): unknown;
  share(item: QueueItem): unknown;
}

export interface RowActions extends InvoiceActions {
  /** Whether the account takes invoices that are written or copied here. */
  takesInvoices(): boolean;
  edit(item: QueueItem): void;
  mapCodes(item: QueueItem): void;
}

/** One invoice, with what the owner opened under it. */
export function queueRow(row: QueueRow, queue: QueueControl, actions: RowActions): TemplateResult {
  const { item, label, reasons } = row;
  const number = item.internal_id || NOTHING;
  const name = buyerName(item);
  const open = queue.isOpen(item.id);
  const note = noteName(item.document);
  return html`<tr
      data-tone=${label.key === 'needs-map' ? 'wait' : nothing}
      @click=${(event: MouseEvent) => pressedBesideControls(event) && queue.toggleDetail(item.id)}
    >
      <td class="pick">${queue.isReviewing && canSelect(item) && !isUnderWay(row) ? checkbox(item, number, queue) : nothing}</td>
      <td class="code" data-long=${number.length > 18 ? '1' : nothing}><bdi>${number}</bdi></td>
      <td class="name" dir="auto" title=${name}>${name}</td>
      <td class="amount"><bdi dir="ltr">${formatMoney(item.total)} <small>${currencyOf(item)}</small></bdi></td>
      <td class="date"><bdi>${formatDate(item.issued_at)}</bdi></td>
      <td class="state">
        ${pill(label.text, label.tone)}
        ${note ? html`<p class="note">${note}</p>` : nothing}
        ${reasons.map(({ text, tone }) => html`<p class="note" data-tone=${tone}>${text}</p>`)}
      </td>
      <td class="acts">${remedy(row, queue, actions)}${rowMenu(row, number, queue, actions)}</td>
    </tr>
    ${open ? html`<tr class="under"><td colspan=${COLUMNS}>${invoiceDetail(item)}</td></tr>` : nothing}
    ${item.source_change ? html`<tr class="under"><td colspan=${COLUMNS}>${changedSource(row, item.source_change, queue, actions)}</td></tr>` : nothing}
    ${row.cancellable && queue.isAskedToCancel(row) ? cancelRow(row, queue) : nothing}
    ${queue.lookedFor === item.id && row.isLost ? lostRow(row, number, queue) : nothing}`;
}

function checkbox(item: QueueItem, number: string, queue: QueueControl): TemplateResult {
  return html`<label><input
    type="checkbox"
    aria-label="اختيار الفاتورة ${number}"
    .checked=${queue.isTicked(item.id)}
    @change=${() => queue.tick(item.id)}
  /></label>`;
}

/** What brings the invoice on, where something does; where the portal told a reason, its correction first. */
function remedy(row: QueueRow, queue: QueueControl, actions: RowActions) {
  const { item, label, isLost, isTwice, cancellable } = row;
  if (label.key === 'needs-map' && !item.client)
    return html`<button type="button" class="small" @click=${() => actions.mapCodes(item)}>اربط الكود</button>`;
  if (isLost)
    return html`<button
      type="button"
      class="small"
      aria-expanded=${queue.lookedFor === item.id}
      @click=${() => queue.lookFor(item.id)}
    >راجعها</button>`;
  if (isTwice && !cancellable)
    return html`<button
      type="button"
      class="small"
      ?disabled=${queue.busy}
      @click=${() => void queue.settle(item.id, true)}
    >عملت المرتجع</button>`;
  if (isTwice)
    return html`<button type="button" class="small" @click=${() => queue.askToCancel(row)}>الغي التانية</button>`;
  if (isMendedByEditing(item))
    return html`<button type="button" class="small" @click=${() => actions.edit(item)}>صلّحها</button>`;
  if (needsNewNumber(item) && actions.takesInvoices())
    return html`<button type="button" class="small" @click=${() => actions.replace(item)}>انسخها برقم جديد</button>`;
  if (isEndedByRejecting(item))
    return html`<button
      type="button"
      class="small"
      ?disabled=${queue.busy}
      @click=${() => queue.reject([item.id])}
    >ارفضها</button>`;
  if (label.key === 'problem' && canRetry(item))
    return html`${portalReasons(item).length ? refusalButton(item, queue, actions) : nothing}
      <button
        type="button"
        class="small"
        ?disabled=${queue.busy}
        @click=${() => queue.retry([item.id])}
      >جرّب تاني</button>`;
  return nothing;
}

/** The dialog shows the portal's reasons at their fields; what can't be corrected here shows them below its row. */
function refusalButton(item: QueueItem, queue: QueueControl, actions: RowActions): TemplateResult {
  if (canEdit(item))
    return html`<button type="button" class="small" @click=${() => actions.edit(item)}>صلّحها</button>`;
  return html`<button
    type="button"
    class="small"
    aria-expanded=${queue.isOpen(item.id)}
    @click=${() => queue.toggleDetail(item.id)}
  >اعرف السبب</button>`;
}

function rowMenu(row: QueueRow, number: string, queue: QueueControl, actions: RowActions): TemplateResult {
  const { item, cancellable } = row;
  const entries: [text: string, act: () => void, offered?: unknown][] = [
    [queue.isOpen(item.id) ? 'إخفاء التفاصيل' : 'التفاصيل', () => queue.toggleDetail(item.id)],
    ['تعديل', () => actions.edit(item), canEdit(item) && !isUnderWay(row)],
    ['نسخ كجديدة', () => actions.copy(item), actions.takesInvoices()],
    ['PDF', () => actions.print(item)],
    ['واتساب', () => actions.share(item)],
    ['رفض', () => void queue.reject([item.id]), canReject(row)],
    ['إلغاء على البوابة', () => queue.askToCancel(row), cancellable],
  ];
  return menu({
    id: menuId(item),
    label: `إجراءات الفاتورة ${number}`,
    trigger: icon('more'),
    triggerClass: 'quiet small only-icon',
    items: html`${entries.map(([text, act, offered = true]) =>
      offered ? html`<button type="button" @click=${closingMenu(act)}>${text}</button>` : nothing,
    )}`,
  });
}

function menuId({ id }: QueueItem): string {
  return `queue-menu-${encodeURIComponent(id)}`;
}

/** The focus goes back to the menu's button before the action may move it on. */
function closingMenu(act: () => void) {
  return (event: MouseEvent) => {
    (event.currentTarget as HTMLElement).closest<HTMLElement>('[popover]')?.hidePopover();
    act();
  };
}

function cancelRow(row: QueueRow, queue: QueueControl): TemplateResult {
  const { item, cancellable, isTwice } = row;
  const cancel = (event: SubmitEvent) => {
    event.preventDefault();
    const reason = new FormData(event.currentTarget as HTMLFormElement).get('reason');
    void queue.cancel(item.id, cancellable, String(reason).trim());
    keepFocus(document.getElementById(`${menuId(item)}-open`));
  };
  const goBack = () => {
    queue.askToCancel(row);
    keepFocus(document.getElementById(`${menuId(item)}-open`));
  };
  return html`<tr class="under">
    <td colspan=${COLUMNS}>
      <form
        class="row cancel"
        @submit=${cancel}
        @keydown=${({ key }: KeyboardEvent) => key === 'Escape' && goBack()}
      >
        <p>
          ${isTwice ? 'النسخة التانية من الفاتورة' : 'الفاتورة'} <bdi>${item.internal_id || NOTHING}</bdi> هتتلغي على البوابة نفسها، وهتظهر ملغية عند العميل كمان.${isTwice ? ' لو وقت الإلغاء فات، اعمل لها إشعار دائن.' : ''}
        </p>
        <input
          name="reason"
          maxlength="500"
          autocomplete="off"
          placeholder="سبب الإلغاء (اختياري)"
          aria-label="سبب الإلغاء (اختياري)"
          ${ref(focusOnce)}
        />
        <button class="danger" ?disabled=${queue.busy}>تأكيد الإلغاء</button>
        ${isTwice ? html`<button type="button" ?disabled=${queue.busy} @click=${() => void queue.settle(item.id, true)}>عملت لها إشعار دائن</button>` : nothing}
        <button type="button" @click=${goBack}>رجوع</button>
      </form>
    </td>
  </tr>`;
}

function lostRow({ item, lostUuid }: QueueRow, number: string, queue: QueueControl): TemplateResult {
  return html`<tr class="under">
    <td colspan=${COLUMNS}>
      ${lostInvoice({
        number,
        receiptUrl: item.doc_kind === 'receipt' && lostUuid ? receiptUrl(lostUuid, item.issued_at) : '',
        asksForId: queue.asksForId,
        busy: queue.busy,
        answer: (found, uuid) => void queue.settle(item.id, found, uuid),
        goBack() {
          queue.lookFor(item.id);
          keepFocus(document.getElementById(`${menuId(item)}-open`));
        },
      })}
    </td>
  </tr>`;
}

/** The field is not on the page yet when it is handed over. */
function focusOnce(field?: Element): void {
  queueMicrotask(() => (field as HTMLElement | undefined)?.focus());
}

/** A press on the row itself, not on a control in it nor the end of a text selection. */
function pressedBesideControls({ target }: MouseEvent): boolean {
  const control = (target as Element).closest('button, a, input, label, [popover]');
  return !control && getSelection()?.isCollapsed !== false;
}
