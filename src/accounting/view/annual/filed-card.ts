import { counted, PAYMENTS } from '../../../shared/arabic-count';
import { ltr } from '../../../shared/view/ltr';
import { html, nothing } from '../../../shared/view/render';
import type { AnnualReturn } from '../../figures/annual-return';
import { figure, money } from '../parts/money';

/** The year's return as the core-taxation portal has it already. */
export function filedCard({ year, filed }: AnnualReturn) {
  if (!filed) return nothing;
  const { bundleId, grossRevenue, netProfit, netPayable, solidarityContribution } = filed;
  return html`<p class="acc-filed" data-tone="ok">✓ إقرار سنة ${year} مقدَّم رسمياً على ساب (حزمة ${ltr(`#${bundleId || '—'}`)}): إيراد ${money(grossRevenue)} · صافي ربح ${money(netProfit)} · ضريبة ${money(netPayable)} + مساهمة تكافلية ${money(solidarityContribution)} = ${money(filed.totalTaxAndSolidarity)}${
    filed.payments.length
      ? html` · المدفوع فعلياً في ساب: ${money(filed.paid)} (${counted(filed.payments.length, PAYMENTS)}: ${filed.payments.map(
          ({ date, amount }, index) => html`${index ? '، ' : ''}${ltr(date)} ← ${figure(amount)}`,
        )})`
      : nothing
  }</p>`;
}
