import { live } from 'lit-html/directives/live.js';
import { ltr } from '../../../shared/view/ltr';
import { pill } from '../../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { announce, NOT_STORED } from '../../../shared/view/status-line';
import { typed } from '../../../shared/view/typed-field';
import type { InvoicedExpense } from '../../../tax-engine/expenses/invoiced-expenses';
import { entriesOf } from '../../entries';
import type { AssetWithPurchases } from '../../figures/asset-purchases';
import type { Work } from '../work';
import { changeButton } from './change-button';
import { markPayment } from './mark-payment';
import { money } from './money';
import { purchaseOption } from './purchase-option';
import { row } from './rows';
import './counted-twice.css';

interface Doubts {
  /** What these are the doubts of, such as a year. */
  of: string;
  assets?: readonly AssetWithPurchases[];
  payments: readonly InvoicedExpense[];
}

/**
 * What the books may hold twice: assets and expenses that were registered, and bought by an invoice as well. It opens
 * by itself where the owner is asked, and keeps his answers, which he can take back.
 */
export function countedTwice(work: Work) {
  let shown = { of: '', isOpen: false };
  return ({ of, assets = [], payments }: Doubts) => {
    if (!assets.length && !payments.length) return nothing;
    const open =
      assets.filter(({ chosen }) => !chosen).length + payments.filter(({ isOpen }) => isOpen).length;
    if (shown.of !== of || (open && !shown.isOpen)) shown = { of, isOpen: open > 0 };
    return html`<details class="card acc-twice" ?open=${shown.isOpen}>
      <summary><strong>أصول ومصروفات ليها فواتير شراء</strong> ${open ? pill(`محتاج إجابتك: ${open}`, 'wait') : pill('راجعتها ✓', 'ok')}</summary>
      <div class="acc-rows">${assets.map((asset) => assetRow(work, asset))}${payments.map((payment) => paymentRow(work, payment))}</div>
    </details>`;
  };
}

const NOTES: Record<string, string> = {
  '': 'اختار فاتورة شراء الأصل ده عشان ما يتحسبش مرتين: مشتريات وإهلاك.',
  none: 'كل المشتريات دي بتتحسب مشتريات، والأصل بيتحسب إهلاك.',
};

function assetRow(work: Work, asset: AssetWithPurchases): TemplateResult {
  const { id, name, cost, purchaseDate, chosen, isWithdrawn, offers } = asset;
  const choose = async (value: string) => {
    const likely = offers.filter(({ isLikely }) => isLikely).map(({ uuid }) => uuid);
    const isStored = await work.change(
      'assets',
      (stored) =>
        entriesOf(stored).map((entry) => {
          if (entry.id !== id) return entry;
          if (value !== 'none') return { ...entry, invoiceUuid: value };
          const otherInvoices = [...new Set([...(entry.otherInvoices ?? []), ...likely])];
          return { ...entry, invoiceUuid: '', otherInvoices };
        }),
      'ربط أصل ثابت بفاتورة شرائه',
    );
    if (!isStored) {
      announce(NOT_STORED, 'bad');
      work.repaint();
    }
  };
  return row({
    title: html`<bdi>${name}</bdi> · ${money(cost)} · ${ltr(purchaseDate)}`,
    note: isWithdrawn
      ? 'فاتورته مابقتش صالحة: اختار اللي جت بدالها، أو احذف الأصل من المصروفات والأصول لو رجع للمورد.'
      : (NOTES[chosen] ?? 'بيتحسب أصل وإهلاك بس، مش مشتريات كمان.'),
    state: html`<select aria-label="فاتورة شراء ${name}" @change=${typed(choose)}>
      ${chosen ? nothing : html`<option value="" selected disabled>اختار الفاتورة…</option>`}
      ${offers.map((offer) => purchaseOption(offer, chosen))}
      <option value="none" .selected=${live(chosen === 'none')}>ولا واحدة من دي</option>
    </select>`,
  });
}

function paymentRow(work: Work, found: InvoicedExpense): TemplateResult {
  const { payment, invoice, isLeftOut, isOpen } = found;
  const { description, date, amount } = payment;
  const choose = (skipped: boolean, reason: string) => () =>
    markPayment(work, payment, { skipped, invoiceUuid: invoice?.uuid }, reason);
  const countInvoice = choose(true, 'ترك مصروف مسجل له فاتورة');
  const countBoth = choose(false, 'حساب مصروف مسجل مع فاتورة بنفس المبلغ');
  const of = `${description} ${date}`;
  return row({
    title: html`<bdi>${description}</bdi> · ${money(amount)} · ${ltr(date)}`,
    note: paymentNote(found),
    state: html`<div>${
      isLeftOut
        ? changeButton({ text: 'رجّع المسجل', of, isDue: isOpen, change: countBoth })
        : changeButton({ text: 'احسب الفاتورة بس', of, isDue: isOpen, change: countInvoice })
    }${isOpen && !isLeftOut ? changeButton({ text: 'دول مصروفين', of, change: countBoth }) : nothing}</div>`,
  });
}

function paymentNote({ payment, invoice, isLeftOut, isOpen }: InvoicedExpense) {
  if (!invoice) return 'اتساب عشان ليه فاتورة، والفاتورة دي مابقتش صالحة: مش محسوب خالص دلوقتي.';
  const { internalId, counterpartyName, totalAmount, dateIssued, whtAmount } = invoice;
  const counted = isLeftOut ? 'محسوب من فاتورته بس' : 'محسوب هو وفاتورة بنفس المبلغ';
  const state = isOpen ? 'ليه فاتورة بنفس المبلغ في نفس الشهر' : counted;
  const about = html`${state}: ${ltr(internalId || '—')} · <bdi>${counterpartyName || 'مورد'}</bdi> · ${money(totalAmount)} · ${ltr(dateIssued.slice(0, 10))}`;
  // Then only the registered payment brings it into the return.
  const isWithheldAlone = payment.whtAmount > 0 && !whtAmount;
  if (!isWithheldAlone || !(isOpen || isLeftOut)) return about;
  return html`${about}<br />الفاتورة مفيهاش خصم: لو اتحسبت لوحدها، ضيف اللي خصمته (${money(payment.whtAmount)}) في نموذج 41 بنفسك.`;
}
