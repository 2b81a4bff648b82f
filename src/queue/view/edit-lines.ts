import { keyed } from 'lit-html/directives/keyed.js';
import { TYPED_FIGURE, TYPED_FIGURE_ABOVE_0, TYPED_FIGURE_FROM_0 } from '../../shared/typed-figure';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import type { EditLine } from '../edit-form';
import type { QueueItem } from '../records';
import { atSource, moneyIn, type TypedTotal } from '../source-total';
import { choice, text, type Why } from './edit-fields';

const DEDUCTION = 'البوابة مش بتقبل سطر بالسالب';

/** Never empty: no figure is made up for one that the owner took out. */
const FIGURE = {
  isCode: true,
  pattern: TYPED_FIGURE,
  title: 'رقم زي 1250.75، من غير فواصل',
  required: true,
};
const DISCOUNT = {
  isCode: true,
  pattern: `(${TYPED_FIGURE_FROM_0})\\s*[%٪]?`,
  title: 'مبلغ زي 50، أو نسبة زي 10%',
};

/** Leaves these lines out, by their places, and no others; then the element with this id has the focus. */
export type LeaveOut = (out: ReadonlySet<number>, next: string) => void;

/** All but the last one can be taken out, and put back until the owner saves. */
export function editLines(
  lines: readonly EditLine[],
  out: ReadonlySet<number>,
  why: Why,
  leaveOut: LeaveOut,
): TemplateResult[] {
  return lines.map((line, index) => {
    const others = new Set([...out].filter((place) => place !== index));
    if (out.has(index)) return lineTakenOut(line, index, () => leaveOut(others, `inv-edit-out-${index}`));
    const takeOut = () => leaveOut(new Set([...out, index]), `inv-edit-back-${index}`);
    return lineFields(line, index, why, out.size < lines.length - 1 ? takeOut : undefined);
  });
}

function lineFields(
  line: EditLine,
  index: number,
  why: Why,
  takeOut: (() => void) | undefined,
): TemplateResult {
  const { description, itemCode, quantity, unitPrice, discount, tax, tableTax, unclear } = line;
  const id = (name: string) => `inv-edit-${name}-${index}`;
  const whyPrice: Why = (field) => why(field) || (unitPrice < 0 ? DEDUCTION : '');
  return html`<fieldset>
    <legend>بند #${index + 1}</legend>
    <input type="hidden" name="line" value=${index} />
    ${text(id('description'), 'الوصف', 'description', description, why)}
    ${text(id('code'), 'كود الصنف (EGS / GS1)', 'itemCode', itemCode, why, { isCode: true })}
    ${text(id('quantity'), 'الكمية', 'quantity', quantity, why, { ...FIGURE, pattern: TYPED_FIGURE_ABOVE_0 })}
    ${text(id('price'), 'سعر الوحدة (ج.م)', 'unitPrice', unitPrice, whyPrice, FIGURE)}
    ${text(id('discount'), 'الخصم (ج.م أو %)', 'discount', discount, why, DISCOUNT)}
    ${choice(id('tax'), 'الضريبة', 'tax', tax.choices, tax.chosen, why)}
    ${choice(id('table'), 'ضريبة الجدول', 'tableTax', tableTax.choices, tableTax.chosen, why)}
    ${takeOut ? html`<button type="button" id=${id('out')} @click=${takeOut}>شيل البند</button>` : nothing}
    ${unclear.length ? html`<p class="note" data-tone="bad">ضريبته في أودو: <bdi>${unclear.join('، ')}</bdi></p>` : nothing}
  </fieldset>`;
}

function lineTakenOut({ description }: EditLine, index: number, putBack: () => void): TemplateResult {
  return html`<p class="row">
    <span>بند #${index + 1} <bdi>${description}</bdi> هيتشال من الفاتورة.</span>
    <button type="button" id="inv-edit-back-${index}" class="small" @click=${putBack}>رجّعه</button>
  </p>`;
}

/** The sum of the lines as they are typed beside what the source says, and the owner's word where they differ. */
export function totals(item: QueueItem, { own, currency, stand }: TypedTotal): TemplateResult {
  const said = item.source_total;
  const here = moneyIn(currency, own);
  return html`<div class="edit-totals">
    <p>الإجمالي هنا: <strong id="inv-edit-total">${here}</strong></p>
    ${said ? html`<p>الإجمالي ${atSource(item)}: <strong>${moneyIn(currency, said.total)}</strong></p>` : nothing}
    ${
      own === null || stand === 'agrees'
        ? nothing
        : // Another total is another question.
          keyed(
            here,
            html`<label class="tick">
              <input type="checkbox" name="keptTotal" value=${own} ?checked=${stand === 'kept'} />
              الإجماليين مختلفين. ${here} هو الصح، وعايز أبعت الفاتورة بيه.
            </label>`,
          )
    }
  </div>`;
}
