import { cardHead } from '../../../shared/view/card';
import { facts } from '../../../shared/view/facts';
import { ltr } from '../../../shared/view/ltr';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import type { AnswerOf } from '../../thread/questions';
import { showAllOf } from '../ledger/filters';
import { exportButton } from '../parts/export-button';
import { filingBar } from '../parts/filing-bar';
import { money } from '../parts/money';
import type { Work } from '../work';
import '../parts/lines.css';

type VatReturn = AnswerOf<'vatReturn'>;

interface Given {
  period: string;
  isQuarterly: boolean;
  vat: VatReturn;
  /** The credit as the owner typed it; null for the one that is carried in by itself. */
  typed: string | null;
  /** What the return reckons with in its place; as it is now, since a press may come before the next repaint. */
  credit(): number | null;
  type(text: string): void;
}

/** The ten figures of the return, the credit that they begin with, and whether it was filed. */
export function returnCard(
  work: Work,
  { period, isQuarterly, vat, typed, credit, type }: Given,
): TemplateResult {
  const isUnclear = typed !== null && credit() === null;
  return html`<section class="card">
    ${cardHead({
      title: 'ملخص بنود نموذج 10',
      note: html`<span id="acc-vat-credit-note">${creditNote(vat, isQuarterly)}</span>`,
    })}
    <div class="acc-bar">
      <label for="acc-vat-prev-credit">رصيد دائن سابق:</label>
      <input
        id="acc-vat-prev-credit"
        inputmode="decimal"
        dir="ltr"
        aria-invalid=${isUnclear ? 'true' : nothing}
        aria-describedby="acc-vat-credit-fault"
        .value=${typed ?? String(vat.carried)}
        @input=${({ currentTarget }: Event) => type((currentTarget as HTMLInputElement).value)}
        @change=${() => work.repaint()}
      />
      ${exportButton({
        ...{ id: 'acc-vat-export', text: 'تصدير ملخص CSV' },
        file: () => work.books.ask('vatSummaryFile', { period, credit: credit() }),
      })}
      <p id="acc-vat-credit-fault" class="note" data-tone="bad">${
        isUnclear ? 'اكتب الرصيد رقماً بدون فواصل. الأرقام محسوبة الآن بالرصيد المرحّل تلقائياً.' : ''
      }</p>
    </div>
    ${portalFigures(vat, period)}
    <table class="acc-table acc-lines" id="acc-vat10-body"><tbody>${linesOf(vat)}</tbody></table>
    ${filingBar(work, 'acc-vat-filing-bar', 'vat10', period)}
    ${vat.afterFiling ? changedSince(work, period, vat.afterFiling) : nothing}
  </section>`;
}

/** What was filed no longer is what stands here. */
function changedSince(work: Work, period: string, documents: number): TemplateResult {
  const review = () => {
    showAllOf('after_filing');
    // The other tabs may show another period than that of the return.
    work.choosePeriod(`${period.includes('Q') ? 'vatq' : 'vatm'}:${period}`);
    work.openTab('ledger');
  };
  return html`<p class="cx-hint">
    مستندات وصلت أو اتلغت بعد تقديم الإقرار: ${documents}، والأرقام هنا محسوبة بيها.
    <button type="button" class="as-link" @click=${review}>راجعها</button>
  </p>`;
}

function creditNote({ form, source, sourcePeriod, mayClaimRefund }: VatReturn, isQuarterly: boolean) {
  return html`${isQuarterly ? 'نظام ربع سنوي (قانون 6/2025)' : 'نظام شهري'} · رصيد دائن مرحّل من الفترة السابقة: ${money(form.prevCredit)}${
    source === 'sap' ? html` (مرحل تلقائياً من ساب ${ltr(sourcePeriod)} ✓)` : nothing
  }${isQuarterly && mayClaimRefund ? ' · ✓ مؤهل لطلب رد الرصيد الدائن (تجاوز 3 شهور — قانون 6/2025)!' : nothing}`;
}

/** What the core-taxation portal holds of this return, or of the one before. */
function portalFigures({ sapFiled: filed, source, sourcePeriod, carried }: VatReturn, period: string) {
  if (filed) {
    const payable = filed.netPayable > 0;
    const amounts = {
      'إجمالي مبيعات ساب': filed.salesTotal,
      'ضريبة المخرجات (ساب)': filed.outputVat,
      'ضريبة المدخلات (ساب)': filed.inputVat,
      'رصيد دائن سابق (ساب)': filed.priorCredit,
      [payable ? 'صافي السداد (ساب)' : 'رصيد دائن مرحّل (ساب)']: payable
        ? filed.netPayable
        : filed.creditCarryForward,
    };
    return html`<div id="acc-vat-sap-match-box" class="acc-filed-return">
      <strong>أرقام إقرار ساب الرسمي المقدَّم لفترة ${ltr(period)} (حزمة ${ltr(`#${filed.bundleId || '—'}`)}):</strong>
      ${facts(Object.entries(amounts).map(([name, amount]) => [name, money(amount)]))}
    </div>`;
  }
  return source === 'sap'
    ? html`<p id="acc-vat-sap-match-box" class="acc-note">✓ مضبوط من ساب: الرصيد الدائن المرحّل من آخر إقرار مقدَّم (${ltr(sourcePeriod)}) = ${money(carried)}</p>`
    : nothing;
}

function linesOf({ form }: VatReturn): TemplateResult[] {
  const isPayable = form.netPayable > 0;
  const line = (label: string, amount: number, sign: '' | '+ ' | '− ' = '', look: unknown = nothing) =>
    html`<tr class=${look}><th scope="row">${label}</th><td class="amount">${money(amount, sign)}</td></tr>`;
  return [
    line('صافي المبيعات الصالحة (بعد الدائن والمدين)', form.salesNet),
    line(`إشعارات دائنة مبيعات (${form.creditNotesCount})`, form.creditNotesNet, '− '),
    line(`إشعارات مدينة مبيعات (${form.debitNotesCount})`, form.debitNotesNet, '+ '),
    line('ضريبة المخرجات الصافية (T1)', form.outputVat),
    line('ضريبة الجدول (T2 / T3)', form.scheduleTax),
    line('المشتريات القابلة للخصم (بوابة + استيراد)', form.purchDeductibleNet),
    line('ضريبة المدخلات القابلة للخصم (T1)', form.inputVat),
    line('رصيد دائن مرحّل من الفترة السابقة', form.prevCredit, '− '),
    line('مشتريات / إيصالات غير قابلة للخصم', form.purchNonDeductible),
    isPayable
      ? line('صافي الضريبة واجبة السداد', form.netPayable, '', 'acc-total-row')
      : line('رصيد دائن مرحّل للفترة القادمة', form.carryForwardCredit, '', 'acc-total-row'),
  ];
}
