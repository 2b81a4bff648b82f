/*
 * Draws the third step in two forms, told apart by `state.result`. Before the file is added there
 * are cards on it and a sample of its rows under the matched columns; afterwards a sentence on
 * what was read, cards with the outcome and the report table. The commit box closes both. Counting
 * is left to `reportStats` and `whatWasRead`, whose figures are put into words here.
 */
import { BUYERS, counted, INVOICES, ROWS } from '../../../shared/arabic-count';
import { moneyText } from '../../../shared/money-text';
import { type Fields, fieldsOf, listOf } from '../../../shared/records';
import { asText } from '../../../shared/text';
import type { Tone } from '../../../shared/tone';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { UPLOAD_FIELDS } from '../../texts';
import { formatCount, formatNum, longDate } from '../../times';
import { reportStats, whatWasRead } from '../../upload/mapping-view';
import { commitBox } from './commit-box';
import { reportTable } from './report-table';
import type { UploadActions, UploadState } from './upload-state';

/** A look at the rows before they are added, and afterwards what became of each invoice. */
export function reviewStep(state: UploadState, actions: UploadActions): TemplateResult {
  // Both tables must bring a heading with the id `cx-rev-title`, which names the section, and with
  // `data-begin`, where the tab puts the focus when the step changes or the result arrives.
  return html`${state.result ? html`${readLine(state.result)}${reportCards(state.result)}` : fileCards(state)}
    <section class="card" aria-labelledby="cx-rev-title">
      ${state.result ? reportTable(state.result, state.filter, actions) : sampleTable(state)}
    </section>
    ${commitBox(state, actions)}`;
}

type Stat = [label: string, value: string, sub: string, tone?: Tone];

function statCards(stats: readonly Stat[]): TemplateResult {
  return html`<dl id="cx-rev-stats" class="upload-stats">
    ${stats.map(
      ([label, value, sub, tone]) => html`<div class="card">
        <dt>${label}</dt>
        <dd data-tone=${tone ?? ''}><bdi>${value}</bdi><small>${sub}</small></dd>
      </div>`,
    )}
  </dl>`;
}

function fileCards({ preview, file, fields }: UploadState): TemplateResult {
  return statCards([
    ['في الملف', formatCount(preview?.row_count, ROWS), asText(preview?.file_name) || file?.name || ''],
    ['المطابقة', 'كاملة ✓', `حقول متطابقة: ${Object.keys(fields).length}`, 'ok'],
  ]);
}

/** The few facts that show a file read wrongly at a glance. */
function readLine({ invoices }: Fields): TemplateResult | typeof nothing {
  const { invoices: count, from, to, total, companies } = whatWasRead(invoices);
  if (count === 0) return nothing;
  // Put together even without dates, but used only where `from` is filled. Without it the buyers
  // are left out too, and only the count and the total remain.
  const days = from === to ? `يوم ${longDate(from)}` : `من ${longDate(from)} لحد ${longDate(to)}`;
  const facts = [
    counted(count, INVOICES),
    ...(from ? [days] : []),
    `إجماليها بالضريبة ${moneyText(total)} ج.م`,
    ...(from ? [companies ? `${counted(companies, BUYERS)} برقم ضريبي` : 'مفيش عملاء برقم ضريبي'] : []),
  ];
  return html`<p id="cx-rev-read" class="card upload-read">
    <b>اللي قريناه من ملفك:</b> ${facts.join(' · ')}. <small>قارنها باللي تعرفه عن ملفك.</small>
  </p>`;
}

function reportCards({ summary }: Fields): TemplateResult {
  const { invoices, rows, ready, needs, blocked, calledOff } = reportStats(summary);
  // Called-off invoices have no card of their own, so they are told here, and only where there are
  // some.
  const inFile = `من ${counted(rows, ROWS)}${calledOff ? ` · ${formatNum(calledOff)} ملغاة` : ''}`;
  return statCards([
    ['في الملف', counted(invoices, INVOICES), inFile],
    ['جاهزة', formatNum(ready), 'دخلت الطابور بانتظار التوقيع', 'ok'],
    ['محتاج ربط كود صنف', formatNum(needs), 'دخلت الطابور وتستنى الكود', 'wait'],
    ['مش هتتضاف', formatNum(blocked), 'لحد ما تصلح المشكلة', blocked ? 'bad' : undefined],
  ]);
}

function sampleTable({ preview, fields }: UploadState): TemplateResult {
  // Blank headers keep their place, since a cell belongs to the header at the same position in its
  // row.
  const headers = listOf(preview?.columns).map((column) => asText(fieldsOf(column).header));
  const shown = UPLOAD_FIELDS.map(({ field, label }) => {
    const header = fields[field];
    // A field without a column gets -1 and is dropped. Where a header stands twice, the later
    // column is shown: for A, B, A and a field matched to A that is 2.
    return { label, column: header ? headers.lastIndexOf(header) : -1 };
  }).filter(({ column }) => column >= 0);
  // Their number also decides the note below: 20 out of 350 are called the first 20, while a
  // missing row_count becomes NaN, compares as false and adds nothing.
  const rows = listOf(preview?.sample_rows).map(fieldsOf);
  return html`<header class="upload-review-head">
      <h3 id="cx-rev-title" tabindex="-1" data-begin>عينة من الصفوف</h3>
    </header>
    <div class="table-scroll" tabindex="0">
      <table class="upload-rows">
        <thead>
          <tr>
            <th scope="col">صف</th>
            ${shown.map(({ label }) => html`<th scope="col">${label}</th>`)}
          </tr>
        </thead>
        <tbody>
          ${rows.map(
            ({ row, cells }) => html`<tr>
              <td><bdi>${asText(row)}</bdi></td>
              ${shown.map(({ column }) => html`<td><bdi>${asText(listOf(cells)[column])}</bdi></td>`)}
            </tr>`,
          )}
        </tbody>
      </table>
    </div>
    <p class="note upload-foot">
      ${Number(preview?.row_count) > rows.length ? `دي أول ${counted(rows.length, ROWS)} بس. ` : ''}فحص كل فاتورة بيتم لما تضغط «إضافة للطابور»، والنتيجة بتظهر هنا فورًا.
    </p>`;
}
