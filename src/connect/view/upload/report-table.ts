/*
 * Draws the report on a file that was taken in: filter chips with counts, a button that saves the
 * rows with problems, and a table of the invoices. A chip only calls `change`; the filter lives in
 * the upload state and comes back with the next drawing. The counts and the saved table are made
 * from all invoices of the report, whatever the filter, while `invoiceTable` gets the filtered
 * ones and `notesOf` gathers what is said under each status.
 */
import { openCodes } from '../../../navigation/view/router';
import { problemText } from '../../../queue/problem-texts';
import { moneyText } from '../../../shared/money-text';
import { type Fields, fieldsOf, listOf, numberOf } from '../../../shared/records';
import { asText } from '../../../shared/text';
import { pill } from '../../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { segments } from '../../../shared/view/segments';
import { invoiceStatus, rowProblemText } from '../../texts';
import { longDate } from '../../times';
import { problemsCsv } from '../../upload/csv-files';
import type { ReviewFilter, UploadActions } from './upload-state';

/**
 * Limits only what is drawn: with 350 invoices the chip says 350 and the table ends after the
 * first 200.
 */
const SHOWN = 200;
const NOTES_SHOWN = 8;
const HEADS = ['رقم الفاتورة', 'التاريخ', 'الصفوف', 'الإجمالي (ج.م)', 'الحالة'];

/**
 * The last part names the statuses let through, and null lets all through. A status in neither
 * list shows up under the first chip only, so the other two counts needn't add up to the first.
 */
const FILTERS: readonly [ReviewFilter, string, readonly string[] | null][] = [
  ['all', 'الكل', null],
  ['problems', 'فيها مشاكل', ['blocked', 'changed', 'needs_item_map']],
  ['ready', 'جاهزة', ['ready']],
];

/** What became of each invoice of the file. */
export function reportTable(
  report: Fields,
  filter: ReviewFilter,
  { change, save }: UploadActions,
): TemplateResult {
  const invoices = listOf(report.invoices).map(fieldsOf);
  const within = (name: ReviewFilter) => {
    const states = FILTERS.find(([key]) => key === name)?.[2];
    return states ? invoices.filter(({ status }) => states.includes(asText(status))) : invoices;
  };
  const shown = within(filter);
  // Looked for whatever the filter is, so the button stays when the ready ones are shown. Problems
  // of the invoice alone, without any of its rows, don't bring it up.
  const hasRowProblems = within('problems').some(({ row_problems }) => listOf(row_problems).length > 0);
  return html`<header class="upload-review-head">
      <h3 id="cx-rev-title" tabindex="-1" data-begin>نتيجة الفحص</h3>
      <div id="cx-rev-chips">
        ${segments(
          'تصفية الفواتير',
          FILTERS.map(([key, text]) => ({ key, text, count: within(key).length })),
          filter,
          (key) => change({ filter: key }),
        )}
      </div>
      <button
        type="button"
        id="cx-rev-dl"
        ?hidden=${!hasRowProblems}
        @click=${() => save('quorvalen-upload-problems.csv', problemsCsv(invoices))}
      >تنزيل الصفوف اللي فيها مشاكل</button>
    </header>
    ${shown.length ? invoiceTable(shown) : html`<p class="upload-foot">مفيش فواتير في التصفية دي.</p>`}`;
}

function invoiceTable(invoices: readonly Fields[]): TemplateResult {
  return html`<div class="table-scroll" tabindex="0">
    <table class="upload-report">
      <thead>
        <tr>${HEADS.map((head) => html`<th scope="col">${head}</th>`)}</tr>
      </thead>
      <tbody>${invoices.slice(0, SHOWN).map(invoiceRow)}</tbody>
    </table>
  </div>`;
}

function invoiceRow(invoice: Fields): TemplateResult {
  const { number, day, sheet, rows, total, status, problems } = invoice;
  const state = invoiceStatus(status);
  // A single note turns the pill of a ready invoice to waiting, though its text stays that of the
  // status.
  const notes = notesOf(invoice);
  // In the queue it waits for the owner all the same.
  const tone = status === 'ready' && notes.length ? 'wait' : state.tone;
  const amount = numberOf(total);
  // Put in only for needs_item_map, and not beside ITEM_CODE_PENDING_APPROVAL, which `notesOf`
  // puts into words itself.
  const codeNote = html`<p class="upload-note">
    فيها صنف مش مربوط بكود EGS. دخلت الطابور وهتستنى لحد ما تربطه.
    <button type="button" class="small" @click=${() => openCodes([])}>اربط الكود</button>
  </p>`;
  return html`<tr>
    <td class="code"><bdi>${asText(number)}</bdi></td>
    <td>${longDate(day) || '—'}</td>
    <td>${sheet ? html`<small><bdi>${asText(sheet)}</bdi></small> ` : nothing}${listOf(rows).map(asText).join('، ')}</td>
    <td class="amount"><bdi>${amount === null ? '—' : moneyText(amount)}</bdi></td>
    <td>
      ${pill(state.text, tone)} ${notes.map((note) => html`<p class="upload-note">${note}</p>`)}
      ${status === 'needs_item_map' && !listOf(problems).includes('ITEM_CODE_PENDING_APPROVAL') ? codeNote : nothing}
    </td>
  </tr>`;
}

/** Said by the note on the code already. */
const TOLD = ['ITEM_CODE_UNMAPPED', 'ROW_ERROR'];

/** The faults of the rows, then what else keeps the invoice back. */
function notesOf({ row_problems, problems }: Fields): string[] {
  const others = listOf(problems).filter((code) => !TOLD.includes(asText(code)));
  // Row problems come first and take up the room: ten of them fill all eight places, and no other
  // code is told.
  return [...listOf(row_problems).map(rowProblemText), ...others.map(problemText)].slice(0, NOTES_SHOWN);
}
