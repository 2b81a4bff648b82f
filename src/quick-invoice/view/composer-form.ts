import { live } from 'lit-html/directives/live.js';
import { countryChoices } from '../../documents/codes/countries';
import { LONGEST_ADDRESS } from '../../exports/upload-sheets/texts';
import { tableRates } from '../../queue/edit-form';
import { withoutThousands } from '../../shared/typed-figure';
import { field } from '../../shared/view/field';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { selectField, takeWhole, textField, textInput, typed } from '../../shared/view/typed-field';
import { buyerOf } from '../copied-form';
import {
  BUYER_TYPES,
  furtherLine,
  KINDS,
  type QuickForm,
  type QuickFormLine,
  SAME_SALE,
  taxChoices,
  taxOf,
  WITHHOLDING,
  withBuyerType,
  withParty,
} from '../quick-form';
import type { ComposerActions, Composing } from './composing';

/** A foreigner's id is his own country's: some are longer than any Egyptian one, and none may be cut. */
const ID_FIELDS: Record<QuickForm['buyerType'], { label: string; length: number; hint: string }> = {
  B: { label: 'الرقم الضريبي (9 أرقام للشركة)', length: 14, hint: 'مثال: 222333444' },
  P: { label: 'الرقم القومي (14 رقم للفرد)', length: 14, hint: '' },
  F: { label: 'رقم العميل الضريبي في بلده أو جواز سفره', length: 50, hint: '' },
};

/** Customer and lines; each keystroke goes into the form at once, so that the totals follow. */
export function composerForm({ form, context, copied }: Composing, actions: ComposerActions): TemplateResult {
  const { change } = actions;
  const { codes, parties, defaultCode } = context;
  // A refused invoice makes nobody known, and its copy names him all the same.
  const named = copied ? [...parties, buyerOf(copied)] : parties;
  const setLines = (lines: readonly QuickFormLine[]) => change({ lines });
  const productOf = ({ itemCode, description }: QuickFormLine) => {
    const name = codes.find(({ code }) => code === itemCode)?.name ?? '';
    return [itemCode, description.trim()].includes(name) ? '' : name;
  };
  return html`<form class="composer-form" @submit=${(event: Event) => event.preventDefault()} @keydown=${leadToSending}>
    <div class="composer-head">
      ${
        form.sameSale === undefined
          ? nothing
          : selectField('qvn-qi-same', 'بدل الفاتورة الأصلية؟ *', SAME_SALE, form.sameSale, (sameSale) =>
              change({ sameSale }),
            )
      }
      ${selectField('qvn-qi-dockind', 'نوع المستند', KINDS, form.kind, (kind) =>
        change({ kind: kind as QuickForm['kind'], isChosenNote: kind === 'credit' }),
      )}
      ${selectField('qvn-qi-btype', 'نوع العميل', BUYER_TYPES, form.buyerType, (type) =>
        change(withBuyerType(form, type as QuickForm['buyerType'])),
      )}
      ${field({
        id: 'qvn-qi-invno',
        label: 'رقم الفاتورة التسلسلي (تلقائي)',
        control: html`<div class="composer-number">
          ${textInput('qvn-qi-invno', form.number, (number) => change({ number }), { ltr: true, length: 25 })}
          <button type="button" class="small" @click=${actions.renumber}>توليد رقم جديد ↻</button>
        </div>`,
      })}
      ${field({
        id: 'qvn-qi-bname',
        label: 'اسم العميل / الشركة *',
        control: html`<input
          id="qvn-qi-bname"
          list="qvn-qi-parties-list"
          placeholder="اكتب أو اختر عميلاً سابقاً"
          autocomplete="off"
          autofocus
          .value=${live(form.buyerName)}
          @input=${typed((buyerName) => change({ buyerName }))}
          @change=${typed((buyerName) => change(withParty({ ...form, buyerName }, named)))}
        />`,
      })}
      <div @mousedown=${takeWhole}>${textField(
        'qvn-qi-brid',
        ID_FIELDS[form.buyerType].label,
        form.buyerId,
        (buyerId) => change({ buyerId }),
        {
          ltr: true,
          length: ID_FIELDS[form.buyerType].length,
          hint: ID_FIELDS[form.buyerType].hint,
        },
      )}</div>
      ${
        form.buyerType === 'F'
          ? selectField('qvn-qi-country', 'دولة العميل *', countryChoices(), form.country, (country) =>
              change({ country }),
            )
          : nothing
      }
      ${textField('qvn-qi-baddr', 'العنوان الضريبي (لشيت ساب)', form.address, (address) => change({ address }), { length: LONGEST_ADDRESS })}
      ${
        form.kind === 'credit'
          ? textField(
              'qvn-qi-reference',
              'رقم الفاتورة الأصلية على البوابة (UUID) *',
              form.reference,
              (reference) => change({ reference }),
              { ltr: true },
            )
          : nothing
      }
    </div>
    <datalist id="qvn-qi-parties-list">${parties.map(({ buyerName }) => html`<option value=${buyerName}></option>`)}</datalist>
    <datalist id="qvn-qi-codes-list">
      ${codes.map(({ code, name }) => html`<option value=${code} label=${name}></option>`)}
    </datalist>
    <div class="composer-lines-head">
      <h3>2. بنود الفاتورة والكمية والسعر</h3>
      <button type="button" class="small" @click=${() => setLines([...form.lines, furtherLine(form, defaultCode)])}>+ إضافة بند آخر</button>
    </div>
    <div id="qvn-qi-lines">${form.lines.map((line, index) => lineFields(form.lines, line, index, productOf(line), setLines))}</div>
    ${selectField(
      'qvn-qi-wht',
      'خصم تحت حساب الضريبة (T4 — اختياري)',
      WITHHOLDING,
      String(form.withholding),
      (rate) => change({ withholding: Number(rate) }),
    )}
  </form>`;
}

/** One key too many must not sign an invoice: Enter in a field leads to the button that does. */
function leadToSending(event: KeyboardEvent): void {
  if (event.key !== 'Enter' || !(event.target instanceof HTMLInputElement)) return;
  event.preventDefault();
  document.getElementById('qvn-qi-sign-now')?.focus();
}

const isVat = ({ tax }: QuickFormLine) => taxOf(tax).taxType === 'T1';

function lineFields(
  lines: readonly QuickFormLine[],
  line: QuickFormLine,
  index: number,
  /** What the code stands for, where the line says something else. */
  product: string,
  setLines: (lines: readonly QuickFormLine[]) => void,
): TemplateResult {
  const id = (name: string) => `qvn-qi-${name}-${index}`;
  const set = (changes: Partial<QuickFormLine>) => setLines(lines.with(index, { ...line, ...changes }));
  const figure = (name: 'quantity' | 'unitPrice' | 'discount', label: string) =>
    textField(id(name), label, line[name] ?? '', (value) => set({ [name]: withoutThousands(value) }), {
      name,
      figure: true,
      ltr: true,
    });
  return html`<fieldset>
    <legend>بند الفاتورة #${index + 1}${product && html` · الكود ده بتاع «<bdi>${product}</bdi>»`}</legend>
    ${textField(id('description'), 'وصف الصنف أو الخدمة *', line.description, (description) => set({ description }))}
    ${textField(
      id('code'),
      'كود الصنف المعتمد (EGS / GS1)',
      line.itemCode,
      (code) => set({ itemCode: code.trim() }),
      {
        ltr: true,
        list: 'qvn-qi-codes-list',
      },
    )}
    ${figure('quantity', 'الكمية')} ${figure('unitPrice', 'سعر الوحدة (ج.م) *')}
    ${line.discount === null ? nothing : figure('discount', 'الخصم (ج.م)')}
    ${selectField(id('tax'), isVat(line) ? 'ضريبة القيمة المضافة' : 'الضريبة', taxChoices(line.tax), line.tax, (tax) => set({ tax }))}
    ${
      line.tableRate > 0
        ? selectField(
            id('table'),
            'ضريبة الجدول',
            tableRates(line.tableRate).choices,
            String(line.tableRate),
            (rate) => set({ tableRate: Number(rate) }),
          )
        : nothing
    }
    ${
      lines.length > 1
        ? html`<button
            type="button"
            class="quiet small"
            aria-label="حذف بند الفاتورة #${index + 1}"
            @click=${() => setLines(lines.toSpliced(index, 1))}
          >حذف</button>`
        : nothing
    }
  </fieldset>`;
}
