import { html, type TemplateResult } from '../../../shared/view/render';
import type { Overview } from '../../figures/overview';
import { figures } from '../parts/figures';
import { withKeys } from '../parts/keys';
import { figure, money } from '../parts/money';
import { openTaxNote } from '../parts/open-tax';

/** Sales, purchases, VAT and profit of the period. */
export function keyFigures(overview: Overview): TemplateResult {
  const { label, year, isRunning, totals, purchasedAssets, expenses, depreciation } = overview;
  const { deemed, profit, cheaper } = overview;
  const { salesNetTotal, purchNetTotal, netVat } = totals;
  const earned = deemed?.amount ?? profit;
  return figures('acc-kpis', [
    {
      label: html`صافي المبيعات · ${withKeys(label)}`,
      value: money(salesNetTotal),
      note: `فواتير ${totals.salesInvCount} · دائن ${totals.salesCreditCount} · مدين ${totals.salesDebitCount}${
        totals.salesReceiptCount ? ` · إيصالات ${totals.salesReceiptCount}` : ''
      }`,
      state: salesNetTotal > 0 ? 'is-pos' : '',
    },
    {
      label: html`صافي المشتريات · ${withKeys(label)}`,
      value: money(purchNetTotal),
      note: html`مشتريات ${totals.purchInvCount}${
        purchasedAssets > 0 ? html` (منها أصول ثابتة ${figure(purchasedAssets)})` : ''
      } · مصروفات دورية ${figure(expenses)}${depreciation > 0 ? html` · إهلاك ${figure(depreciation)}` : ''}`,
    },
    {
      label: 'صافي ضريبة القيمة المضافة',
      value: netVat < 0 ? html`رصيد دائن ${money(-netVat)}` : money(netVat),
      note: html`مخرجات ${figure(totals.outputVat)} − مدخلات ${figure(totals.inputVat)}${openTaxNote(overview.withOpenTax)}`,
      state: netVat > 0 ? 'is-neg' : netVat < 0 ? 'is-pos' : '',
    },
    {
      label: deemed
        ? `صافي الربح الضريبي (${deemed.name})${isRunning ? ' حتى اليوم' : ''}`
        : `صافي الربح التقديري ${isRunning ? 'حتى اليوم' : 'للفترة'}`,
      value: money(earned),
      note: `أوفر نظام لـ ${year}: ${cheaper}`,
      state: earned < 0 ? 'is-neg is-loss' : 'is-pos',
    },
  ]);
}
