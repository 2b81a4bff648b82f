import { counted, FIELDS, ROWS } from '../../../shared/arabic-count';
import { fieldsOf, listOf } from '../../../shared/records';
import { asText } from '../../../shared/text';
import { pill } from '../../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { formatCount } from '../../times';
import { type MappingRow, mappingView } from '../../upload/mapping-view';
import { mappingRow, priceTaxChoice, usualVat } from './mapping-row';
import type { UploadActions, UploadState } from './upload-state';

const IGNORED_SHOWN = 12;
const COLUMNS = ['عمود واحد', 'عمودين', 'أعمدة', 'عمود'] as const;
const UNTAXED = html`<small>اللي مالوش نسبة في الملف هيتحسب من غير ضريبة، زي إعداداتك</small>`;
const HEADS = ['الحقل في كورفالين', 'العمود في ملفك', 'أول قيمة في ملفك', 'الحالة'];

/** Which column of the file holds which field of an invoice. */
export function mappingStep(state: UploadState, { change, reset }: UploadActions): TemplateResult {
  const { preview, fields, vatDefault, priceTax, savesMapping, error } = state;
  const { rows, missing } = mappingView(preview, fields, vatDefault);
  const headers = listOf(preview?.columns).map((column) => asText(fieldsOf(column).header));
  const ignored = headers.filter((header) => !Object.values(fields).includes(header));
  const choose = (field: string, header: string) => {
    const { [field]: _, ...others } = fields;
    change({ fields: header ? { ...others, [field]: header } : others, error: '' });
  };
  const choiceIn = ({ field, asksPriceTax }: MappingRow) => {
    if (field === 'vat' && preview?.untaxed === true) return UNTAXED;
    if (field === 'vat') return usualVat(vatDefault, (isOn) => change({ vatDefault: isOn, error: '' }));
    return asksPriceTax ? priceTaxChoice(priceTax, (chosen) => change({ priceTax: chosen })) : null;
  };
  const next = () => {
    const labels = rows.filter(({ need }) => need).map(({ label }) => label);
    if (labels.length) change({ error: `لسه ناقص: ${labels.join('، ')}.` });
    else change({ step: 3, error: '' });
  };

  return html`<section class="card upload-mapping" aria-labelledby="cx-map-file">
    ${fileBar(state, reset)}
    <div class="row">
      <span id="cx-map-ok">${pill(`متطابقة: ${rows.filter(({ done }) => done).length}`, 'ok')}</span>
      <span id="cx-map-need" ?hidden=${!missing.length}>${pill(`محتاجة اختيار: ${missing.length}`, 'wait')}</span>
      <p id="cx-map-banner" role="status">${bannerText(state, missing.length)}</p>
    </div>
    <table class="upload-map">
      <thead>
        <tr>${HEADS.map((head) => html`<th scope="col">${head}</th>`)}</tr>
      </thead>
      <tbody id="cx-map-rows">
        ${rows.map((row) => mappingRow(row, headers, (header) => choose(row.field, header), choiceIn(row)))}
      </tbody>
    </table>
    <div id="cx-map-ignored" class="row upload-ignored" ?hidden=${!ignored.length}>
      أعمدة مش هتدخل:
      ${ignored.slice(0, IGNORED_SHOWN).map((header) => html`<bdi class="pill" data-tone="muted">${header}</bdi>`)}
    </div>
    <label class="tick">
      <input
        id="cx-map-save"
        type="checkbox"
        .checked=${savesMapping}
        @change=${(event: Event) => change({ savesMapping: (event.target as HTMLInputElement).checked })}
      />احفظ المطابقة دي للملفات الجاية بنفس الشكل
    </label>
    <p id="cx-map-error" class="flow-error" role="alert" ?hidden=${!error}>${error}</p>
    <div class="row">
      <button type="button" id="cx-map-next" class="primary" ?disabled=${missing.length > 0} @click=${next}>كمّل للمراجعة</button>
      <button type="button" id="cx-map-back" @click=${reset}>رجوع</button>
    </div>
  </section>`;
}

function fileBar({ preview, file }: UploadState, reset: () => void): TemplateResult {
  const sheet = asText(preview?.sheet);
  const leftOut = listOf(preview?.left_out).map(asText).join('، ');
  const counts = `${formatCount(preview?.row_count, ROWS)} · ${formatCount(preview?.column_count, COLUMNS)}`;
  return html`<header class="upload-file">
    <div>
      <h3 id="cx-map-file" tabindex="-1" data-begin><bdi>${asText(preview?.file_name) || file?.name}</bdi></h3>
      <p id="cx-map-size">${counts}${sheet && ` · ورقة «${sheet}»`}</p>
      ${leftOut ? html`<p id="cx-map-left-out">أوراق مش هتدخل: <bdi>${leftOut}</bdi></p>` : nothing}
    </div>
    <button type="button" id="cx-map-change" @click=${reset}>تغيير الملف</button>
  </header>`;
}

function bannerText({ preview, initial }: UploadState, missing: number): string {
  const found =
    preview?.mapping_source === 'saved'
      ? 'طبّقنا المطابقة المحفوظة لنفس شكل الملف.'
      : `طابقنا ${counted(initial, FIELDS)} لوحدنا من أسماء الأعمدة.`;
  if (!missing) return `${found} كل الحقول المطلوبة متطابقة.`;
  return `${found} فاضل ${counted(missing, FIELDS)}.`;
}
