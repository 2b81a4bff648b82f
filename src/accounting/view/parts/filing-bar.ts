import { keyed } from 'lit-html/directives/keyed.js';
import { asksForReturn } from '../../../core-taxation/position/liabilities';
import { ltr } from '../../../shared/view/ltr';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { announce, NOT_STORED } from '../../../shared/view/status-line';
import { typed } from '../../../shared/view/typed-field';
import {
  type FilingRecord,
  filedToday,
  filingId,
  filingOf,
  filingStateOf,
  notFiled,
} from '../../../tax-engine/filings/filing-records';
import { coverageOf } from '../../period/coverage';
import type { Work } from '../work';
import { withKeys } from './keys';
import './filing-bar.css';

const NAMES = { vat10: 'نموذج 10', wht41: 'نموذج 41' };

/**
 * Whether a return was filed, and the button that marks it: one that isn't ready may have been filed all the same.
 * `isAsked` says that its tab asks the owner what belongs in it.
 */
export function filingBar(
  work: Work,
  barId: string,
  form: keyof typeof NAMES,
  period: string,
  { amountDue = 0, isAsked = false }: { amountDue?: number; isAsked?: boolean } = {},
): TemplateResult {
  const id = filingId(form, period);
  const name = `${NAMES[form]} (${period})`;
  const { filings, sapSnapshot } = work.books.records;
  const isOwed = amountDue > 0 || asksForReturn(sapSnapshot, form, period);
  const isReady = isOwed && !isAsked && coverageOf(form, period, work.books) === 'whole';
  const { filed, filedAt, receiptNo = '' } = filingStateOf(filings, id);
  // In another rhythm: there is no mark of its own to take back.
  const isFiledOtherwise = filed === true && !filingOf(filings, id).filed;
  const store = async (record: (stored: Partial<FilingRecord>) => FilingRecord) => {
    const isStored = await work.change(
      'filings',
      (stored) => ({ ...stored, [id]: record(filingOf(stored, id)) }),
      `تحديث حالة تقديم ${name}`,
    );
    if (!isStored) announce(NOT_STORED, 'bad');
  };
  const mark = async ({ currentTarget }: Event) => {
    const button = currentTarget as HTMLButtonElement;
    const receipt = button.parentElement!.querySelector('input')!.value;
    button.disabled = true;
    await store(() => (filed ? notFiled() : filedToday(receipt)));
    button.disabled = false;
  };
  /** The receipt often comes after the return was marked; before that its number waits for the mark. */
  const noteReceipt = async (receipt: string) => {
    if (filed) await store((stored) => ({ ...filedToday(), ...stored, receiptNo: receipt.trim() }));
  };
  return html`<div id=${barId} class="acc-filing">
    <div>
      <strong>${
        filed
          ? html`✓ تم تقديم ${withKeys(name)} بتاريخ ${ltr(filedAt || '—')}`
          : isReady
            ? 'حالة الإقرار: مسودة جاهزة للتصدير والرفع'
            : isOwed
              ? 'حالة الإقرار: لم يُقدَّم بعد'
              : 'لا إقرار مطلوب: الشركة غير مسجلة في هذه الضريبة على ساب في هذه الفترة'
      }</strong>
      ${isFiledOtherwise ? html`<small>${period.includes('Q') ? 'قُدِّم إقرار لكل شهر وحده، والرصيد المرحّل محسوب على أساسه.' : 'قُدِّم ضمن إقرار الربع.'}</small>` : nothing}
      ${receiptNo ? html`<small>رقم إيصال السداد / التقديم: ${ltr(receiptNo)}</small>` : nothing}
    </div>
    <div class="row" ?hidden=${isFiledOtherwise}>
      ${
        // What was typed for one return must not be stored for another.
        keyed(
          id,
          html`<input aria-label="رقم إيصال التقديم" placeholder="رقم إيصال التقديم (اختياري)" .value=${receiptNo} @change=${typed(noteReceipt)} />`,
        )
      }
      <button type="button" class=${filed || !isReady ? nothing : 'primary'} @click=${mark}>${
        filed ? 'إلغاء علامة التقديم' : 'تأكيد التقديم ✓'
      }</button>
    </div>
  </div>`;
}
