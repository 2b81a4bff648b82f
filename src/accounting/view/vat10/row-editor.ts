import { live } from 'lit-html/directives/live.js';
import { ref } from 'lit-html/directives/ref.js';
import { LONGEST_ADDRESS } from '../../../exports/upload-sheets/texts';
import { ltr } from '../../../shared/view/ltr';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { announce } from '../../../shared/view/status-line';
import type { SheetRow, SheetSide } from '../../figures/upload-sheets';
import { figure } from '../parts/money';
import { party, table } from '../parts/table';
import type { Work } from '../work';
import { changeRow } from './change-row';
import { COMMODITY_TYPES, DOCUMENT_TYPES } from './sheet-codes';

const SHOWN_OF_ADDRESS = 22;

/** The rows of a sheet, each corrected in its place. What is stored holds for every later sheet, too. */
export function rowEditor(work: Work) {
  /** Addresses that are still typed, by row: they outlive repaints and a look at the other sheet. */
  const drafts = new Map<string, string>();
  let wanted = '';

  /** Puts the keyboard there once the row that an error led to is painted. */
  const focusHere = (row: SheetRow, mends: boolean) =>
    ref((element) => {
      if (!element || !mends || wanted !== row.rowId) return;
      wanted = '';
      queueMicrotask(() => (element as HTMLElement).focus());
    });

  const codes = (
    row: SheetRow,
    field: 'docTyp' | 'commType',
    label: string,
    options: Record<string, string>,
  ) => {
    const code = row[field];
    return html`<select
      aria-label="${label}، فاتورة ${row.invNum}"
      ${focusHere(row, field === 'docTyp' && row.address !== '')}
      @change=${({ currentTarget }: Event) => changeRow(work, row.rowId, { [field]: (currentTarget as HTMLSelectElement).value })}
    >${code in options ? nothing : html`<option value=${code} .selected=${live(true)}>${code}</option>`}${Object.entries(
      options,
    ).map(
      ([value, text]) =>
        html`<option value=${value} .selected=${live(value === code)}>${value} ${text}</option>`,
    )}</select>`;
  };

  const saveAddress = (row: SheetRow) => async (event: SubmitEvent) => {
    event.preventDefault();
    const form = event.currentTarget as HTMLFormElement;
    const typed = new FormData(form).get('address') as string;
    const address = typed.trim().slice(0, LONGEST_ADDRESS);
    if (!(await changeRow(work, row.rowId, { address }, row.uuid))) return;
    // He may have typed on meanwhile.
    if (drafts.get(row.rowId) === typed) drafts.delete(row.rowId);
    leave(form, form.closest('tr'));
  };

  const exclude =
    ({ rowId, invNum }: SheetRow) =>
    async ({ currentTarget }: Event) => {
      const row = (currentTarget as HTMLElement).closest('tr')!;
      const next = row.nextElementSibling ?? row.previousElementSibling;
      if (!(await changeRow(work, rowId, { excluded: true }))) return;
      announce(`تم استبعاد فاتورة ${invNum} من الشيت.`);
      leave(row, next);
    };

  const addressOf = (row: SheetRow) => {
    if (row.address && !row.rowErrors.length)
      return html`<span class="pill" data-tone="ok" title=${row.address}>✓ ${row.address.slice(0, SHOWN_OF_ADDRESS)}</span>`;
    return html`<form class="acc-addr" @submit=${saveAddress(row)}>
      <input
        name="address"
        required
        pattern=".*\\S.*"
        maxlength=${LONGEST_ADDRESS}
        aria-label="العنوان، فاتورة ${row.invNum}"
        placeholder="اكتب العنوان (حد 55 حرف)"
        .value=${drafts.get(row.rowId) ?? row.address}
        ${focusHere(row, row.address === '')}
        @input=${({ currentTarget }: Event) => drafts.set(row.rowId, (currentTarget as HTMLInputElement).value)}
      />
      <button type="submit" class="small">حفظ</button>
    </form>`;
  };

  return {
    focusOn(rowId: string) {
      wanted = rowId;
    },
    table: (side: SheetSide, rows: readonly SheetRow[]): TemplateResult =>
      table<SheetRow>({
        shape: 'acc-sheet',
        entries: rows,
        keyOf: ({ rowId }) => rowId,
        rowClass: ({ rowErrors }) => (rowErrors.length ? 'is-refused' : ''),
        columns: [
          { title: 'رقم الفاتورة', cell: 'code', value: numberOf },
          { title: 'العميل / المورد', cell: 'name', value: partyOf },
          {
            title: 'نوع المستند',
            cell: 'kind',
            value: (row) => codes(row, 'docTyp', 'نوع المستند', DOCUMENT_TYPES[side]),
          },
          {
            title: 'نوع السلعة',
            cell: 'kind',
            value: (row) => codes(row, 'commType', 'نوع السلعة', COMMODITY_TYPES[side]),
          },
          { title: 'التاريخ', cell: 'date', value: ({ docDate }) => ltr(docDate) },
          { title: 'الصافي', cell: 'amount', value: ({ netAmount }) => figure(netAmount) },
          { title: 'الضريبة', cell: 'amount', value: ({ taxVal }) => figure(taxVal) },
          { title: 'العنوان (55 حرف)', cell: 'text addr', value: addressOf },
          {
            title: 'إجراء',
            cell: 'acts',
            value: (row) => html`<button
              type="button"
              class="small quiet"
              aria-label="استبعاد فاتورة ${row.invNum}"
              @click=${exclude(row)}
            >استبعاد</button>`,
          },
        ],
      }),
  };
}

/** What has the keyboard is about to go: the row's own choices get it, or those of the next row. */
function leave(going: Element, row: Element | null): void {
  if (going.contains(document.activeElement)) row?.querySelector('select')?.focus({ preventScroll: true });
}

function numberOf({ invNum, rawInvNum }: SheetRow): TemplateResult {
  const isShortened = rawInvNum !== '' && rawInvNum !== invNum;
  return html`<bdi dir="ltr" title=${isShortened ? `الرقم الأصلي بالبوابة: ${rawInvNum}` : nothing}>${invNum}</bdi>`;
}

function partyOf({ custName, custRegNo, rowErrors }: SheetRow): TemplateResult {
  return html`${party(custName)}${custRegNo ? html`<small>ر.ض ${ltr(custRegNo)}</small>` : nothing}${rowErrors.map(
    (error) => html`<small data-tone="bad">${error}</small>`,
  )}`;
}
