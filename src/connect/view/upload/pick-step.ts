/*
 * Draws the first step of an upload: a drop zone with a hidden file input, progress and error
 * lines, the latest uploads, and a help card with a template to save. Nothing is remembered here;
 * what is shown comes from the upload state, and a file goes on through `take`. Dropping calls it
 * directly, while a click or a key opens the hidden input, whose change event then calls it.
 */
import { counted, INVOICES } from '../../../shared/arabic-count';
import { icon } from '../../../shared/view/icon';
import { pill } from '../../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { longDate } from '../../times';
import { templateCsv } from '../../upload/csv-files';
import type { RecentUpload } from '../../upload/recent';
import type { UploadActions, UploadState } from './upload-state';

const FIELDS = [
  'رقم الفاتورة',
  'تاريخ الفاتورة',
  'اسم العميل',
  'الرقم الضريبي أو القومي للعميل',
  'اسم الصنف وكوده',
  'الكمية وسعر الوحدة',
  'ضريبة القيمة المضافة',
];

/** Drop or pick a file; beside it what the file must hold, and an example to begin with. */
export function pickStep(
  { progress, error, recent }: UploadState,
  { take, save }: UploadActions,
): TemplateResult {
  return html`<div class="upload-pick">
    <div class="upload-main">
      ${dropZone(take)}
      <div id="cx-up-progress" role="status" class="upload-progress" ?hidden=${!progress}>
        ${progress}<progress aria-label="جاري القراءة"></progress>
      </div>
      <p id="cx-up-error" class="flow-error" role="alert" ?hidden=${!error}>${error}</p>
      ${recentUploads(recent)}
    </div>
    <aside class="card flow-help">
      <h3>الملف لازم يكون فيه</h3>
      <ul class="upload-fields">
        ${FIELDS.map((name) => html`<li>${icon('check')}${name}</li>`)}
      </ul>
      <p class="note">أسماء الأعمدة مش لازم تبقى زي القالب. هتطابقها في الخطوة الجاية، ونفتكرها للمرة الجاية.</p>
      <div class="upload-template">
        <b>مش عارف تبدأ منين؟ نزّل القالب الجاهز</b>
        <p class="note">نفس الحقول اللي البوابة بتطلبها، ومعاه مثال لفاتورتين.</p>
        <button
          type="button"
          id="cx-template"
          @click=${() => save('quorvalen-invoices-template.csv', templateCsv())}
        >تنزيل القالب</button>
      </div>
    </aside>
  </div>`;
}

function dropZone(take: UploadActions['take']): TemplateResult {
  const mark = (isOver: boolean) => (event: DragEvent) => {
    // Without this on dragover the browser refuses the drop, and on the drop itself it may open
    // the file in place of the page.
    event.preventDefault();
    // The zone itself, whichever child lies under the pointer. Moving onto a child fires dragleave
    // too, but the next dragover sets the mark again.
    (event.currentTarget as HTMLElement).toggleAttribute('data-over', isOver);
  };
  const drop = (event: DragEvent) => {
    // A drop fires no dragleave, so the mark is cleared here.
    mark(false)(event);
    // Of several files only the first is taken; dragged text brings none, and `take` then returns
    // at once.
    void take(event.dataTransfer?.files[0]);
  };
  const pick = (event: Event) => {
    // The button lies inside the zone and both listen for clicks, so without this one press would
    // open the dialog twice.
    event.stopPropagation();
    document.querySelector<HTMLInputElement>('#cx-file')?.click();
  };
  const pickByKey = (event: KeyboardEvent) => {
    // On the button inside, Enter and Space make a click of their own, so only keys on the zone
    // itself count.
    if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    pick(event);
  };
  const picked = (event: Event) => {
    const input = event.target as HTMLInputElement;
    // Taken out first, since emptying the input empties its `files` too.
    const file = input.files?.[0];
    // The same file can be picked again, once it is put right.
    input.value = '';
    void take(file);
  };
  return html`<div
      id="cx-drop"
      class="card upload-drop"
      role="group"
      tabindex="0"
      data-begin
      aria-label="اسحب ملف Excel أو CSV هنا أو اختار من جهازك"
      @dragover=${mark(true)}
      @dragleave=${mark(false)}
      @drop=${drop}
      @click=${pick}
      @keydown=${pickByKey}
    >
      ${icon('upload')}
      <p class="upload-call">اسحب ملف Excel أو CSV هنا</p>
      <p>أو</p>
      <button type="button" id="cx-pick" class="primary" @click=${pick}>اختيار ملف من جهازك</button>
      <p class="note">xlsx أو csv · لحد 5 ميجا · صف لكل صنف أو لكل فاتورة</p>
    </div>
    <input
      id="cx-file"
      type="file"
      hidden
      accept=".csv,.xlsx,text/csv,application/vnd.openxmlformats-officedocument.spreadsheetml.sheet"
      @change=${picked}
    />`;
}

/**
 * An upload with nothing blocked has an empty last fact, which is filtered out so that no
 * separator trails behind.
 */
function recentUploads(recent: readonly RecentUpload[]): TemplateResult | typeof nothing {
  if (!recent.length) return nothing;
  return html`<section id="cx-recent" class="card upload-recent" aria-labelledby="cx-recent-title">
    <h3 id="cx-recent-title">آخر ملفات اترفعت</h3>
    <ul>
      ${recent.map(({ name, at, invoices, staged, blocked }) => {
        const facts = [
          longDate(at),
          counted(invoices, INVOICES),
          `${staged} دخلت الطابور`,
          blocked ? `${blocked} محتاجة تصليح` : '',
        ];
        return html`<li>
          <span><bdi>${name}</bdi><small>${facts.filter(Boolean).join(' · ')}</small></span>
          ${blocked ? pill('محتاج مراجعة', 'wait') : pill('اتضاف', 'ok')}
        </li>`;
      })}
    </ul>
  </section>`;
}
