import { taxBeside } from '../../../documents/usual-tax';
import { choiceField } from '../../../shared/choice';
import { TYPED_FIGURE_ABOVE_0, TYPED_FIGURE_FROM_0, withoutThousands } from '../../../shared/typed-figure';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { selectField, textField } from '../../../shared/view/typed-field';
import { TAXES, WITHHOLDING } from '../../composer/choices';
import { type ManualForm, type ManualFormLine, newLine, taxOf } from '../../composer/manual-form';

export function lineCards(
  { lines, direction }: ManualForm,
  setLines: (lines: readonly ManualFormLine[]) => void,
): TemplateResult {
  return html`<div class="acc-lines-head">
      <h3>بنود الفاتورة والضرائب (يدعم البنود المختلطة 14%+0%)</h3>
      <button type="button" id="acc-man-add-line" class="small" @click=${() => setLines([...lines, { ...newLine(direction), tax: taxBeside(lines) }])}>+ إضافة بند</button>
    </div>
    <div id="acc-man-lines">${lines.map((line, index) => lineCard(lines, line, index, setLines))}</div>`;
}

function lineCard(
  lines: readonly ManualFormLine[],
  line: ManualFormLine,
  index: number,
  setLines: (lines: readonly ManualFormLine[]) => void,
): TemplateResult {
  const id = (name: string) => `acc-man-${name}-${index}`;
  const set = (changes: Partial<ManualFormLine>) => setLines(lines.with(index, { ...line, ...changes }));
  const figure = (name: 'qty' | 'unitPrice' | 'disc', label: string, pattern = TYPED_FIGURE_FROM_0) =>
    textField(id(name), label, line[name], (value) => set({ [name]: withoutThousands(value) }), {
      ltr: true,
      figure: pattern,
      isRequired: true,
    });
  const { taxType, subType, rate } = taxOf(line.tax);
  const taxes = choiceField(TAXES, { value: line.tax, text: `${taxType} ${subType} ${rate}%` }).choices;
  const withheld = choiceField(WITHHOLDING, { value: line.whtRate, text: `${line.whtRate}%` }).choices;
  return html`<fieldset>
    <legend>بند #${index + 1}</legend>
    ${
      lines.length > 1
        ? html`<button
            type="button"
            class="quiet small"
            aria-label="حذف البند #${index + 1}"
            @click=${() => setLines(lines.toSpliced(index, 1))}
          >حذف البند</button>`
        : nothing
    }
    <div class="two desc">${textField(id('desc'), 'وصف الصنف / الخدمة *', line.desc, (desc) => set({ desc }))}</div>
    ${figure('qty', 'الكمية', TYPED_FIGURE_ABOVE_0)} ${figure('unitPrice', 'سعر الوحدة (بعملة الفاتورة)')}
    ${figure('disc', 'الخصم التجاري')}
    <div class="two">${selectField(id('tax'), 'الضريبة (ق.م.ض / جدول)', taxes, line.tax, (tax) => set({ tax }))}</div>
    ${selectField(id('wht'), 'خصم تحت حساب الضريبة (T4)', withheld, line.whtRate, (whtRate) => set({ whtRate }))}
  </fieldset>`;
}
