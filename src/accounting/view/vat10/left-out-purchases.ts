/*
 * Draws a folded list of purchases, each with a small form for the supplier's number. The drafts
 * and the open state live in the closure, so they outlast repaints, and the returned function
 * draws whatever list it is given. Submitting a form stores the number through changeRow and
 * forgets the draft once that has worked.
 */
import { digitsOf } from '../../../shared/typed-figure';
import { ltr } from '../../../shared/view/ltr';
import { html, type TemplateResult } from '../../../shared/view/render';
import type { LeftOutPurchase } from '../../figures/upload-sheets';
import { money } from '../parts/money';
import type { Work } from '../work';
import { changeRow } from './change-row';

/** Nine digits, also on an Arabic keyboard and with marks between them. */
const TAX_NUMBER = '(?:[^0-9٠-٩]*[0-9٠-٩]){9}[^0-9٠-٩]*';

/** Purchases that the sheet can't hold until their supplier's number is known. */
export function leftOutPurchases(work: Work) {
  // Numbers typed but not yet stored, by row. A failed store repaints the tab, and the owner's
  // typing is still here to fill the field.
  const drafts = new Map<string, string>();
  let isOpen = false;

  const include = (rowId: string) => async (event: SubmitEvent) => {
    event.preventDefault();
    // The field accepts Arabic digits and marks, such as 123-456-789, so the raw text passes
    // through digitsOf. The form is read before any await, as currentTarget is reset after
    // dispatch.
    const custRegNo = digitsOf(new FormData(event.currentTarget as HTMLFormElement).get('number'));
    if (await changeRow(work, rowId, { custRegNo, excluded: false })) drafts.delete(rowId);
  };

  const line = ({ rowId, invNum, custName, netAmount, reason }: LeftOutPurchase) => html`<div class="acc-row">
    <span>
      <strong>فاتورة ${ltr(invNum || '—')} · <bdi>${custName || 'مورد'}</bdi> (${money(netAmount)})</strong>
      <small>${reason}</small>
    </span>
    <form class="acc-addr" @submit=${include(rowId)}>
      <input
        name="number"
        dir="ltr"
        inputmode="numeric"
        required
        pattern=${TAX_NUMBER}
        title="رقم التسجيل الضريبي للمورد مكوّن من 9 أرقام"
        aria-label="رقم التسجيل الضريبي لمورد فاتورة ${invNum}"
        placeholder="ر.ض 9 أرقام"
        .value=${drafts.get(rowId) ?? ''}
        @input=${({ currentTarget }: Event) => drafts.set(rowId, (currentTarget as HTMLInputElement).value)}
      />
      <button type="submit" class="small">إدراج في ساب</button>
    </form>
  </div>`;

  // Setting the open attribute fires toggle as well; the comparison keeps that from causing
  // another repaint.
  return (purchases: readonly LeftOutPurchase[]): TemplateResult => html`<details
    class="acc-left-out"
    ?open=${isOpen}
    @toggle=${({ currentTarget }: Event) => {
      const { open } = currentTarget as HTMLDetailsElement;
      if (open === isOpen) return;
      isOpen = open;
      work.repaint();
    }}
  >
    <summary>فواتير مشتريات مُستبعدة تلقائياً من شيت رفع ساب (${purchases.length}) — محفوظة في المصروفات والإقرار السنوي</summary>
    ${
      // There may be thousands of them.
      isOpen
        ? html`<p class="cx-hint">ساب يقبل فقط فواتير المشتريات التي تحمل رقم تسجيل ضريبي مصري مكوّن من 9 أرقام للمورد. إذا توفر لديك الرقم الضريبي للمورد يمكنك إدخاله لإدراجها فوراً:</p>
            <div class="acc-rows">${purchases.map(line)}</div>`
        : ''
    }
  </details>`;
}
