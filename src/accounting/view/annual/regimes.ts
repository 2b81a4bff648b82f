import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import type { AnnualReturn } from '../../figures/annual-return';
import { figures } from '../parts/figures';
import { figure, money } from '../parts/money';

/** The tax under the regime of the company's return and under the simplified one; the cheaper is ticked. */
export function regimes(year: AnnualReturn): TemplateResult {
  const { normalRegime, law6Regime, recommended, potentialSavings } = year;
  const rate = year.profitMethod === 'gross_margin_307' ? ` · ${year.grossProfitRatePct}%` : '';
  const state = (regime: string) => (recommended === regime ? 'is-best' : '');
  return figures('acc-regimes', [
    {
      label: `${normalRegime.form}${rate}`,
      value: money(normalRegime.tax),
      note: html`مع المساهمة التكافلية 2.5‰ (${figure(year.solidarityContribution)}): ${money(year.totalTaxAndSolidarity)}`,
      state: state('normal'),
    },
    {
      label: 'النظام المبسط — قانون 6 لسنة 2025 (حتى 20 مليون)',
      value: law6Regime.eligible ? money(law6Regime.tax) : 'غير مؤهل (>20 مليون)',
      note: law6Regime.eligible
        ? html`نسبة ${law6Regime.ratePercent}% من حجم الأعمال + ق.م.ض ربع سنوي${
            potentialSavings > 0 ? html` — يوفر لك ${money(potentialSavings)}!` : nothing
          }`
        : law6Regime.reason,
      state: state('law6'),
    },
  ]);
}
