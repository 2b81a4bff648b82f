import { moneyText } from '../../shared/money-text';
import type { SapCalibration } from './calibration';
import { annualSummary, isStub, type SapFormSummary, vatSummary } from './form-summaries';

export interface CardFigures {
  headlineMetricLabel: string;
  headlineMetricValue: number | null;
  headlineMetricIsMoney: boolean;
  secondaryNote: string;
}

interface Known {
  group: string;
  latestPeriodLabelAr: string;
  cashPaidTotal: number;
}

/** The one figure that a tax's card shows large: of its last return that was read, else what was paid. */
export function figuresOfCard(
  { group, latestPeriodLabelAr, cashPaidTotal }: Known,
  calibration: SapCalibration,
  latest: SapFormSummary | undefined,
): CardFigures {
  const vat = group === 'vat10' ? (calibration.vatHistory[0] ?? vatSummary(latest)) : undefined;
  if (vat) {
    const period = vat.periodLabelAr || vat.periodKey;
    const note = `مبيعات ${period}: ${moneyText(vat.salesTotal)} ج.م`;
    return vat.creditCarryForward > 0
      ? money(`رصيد دائن مرحّل (${period})`, vat.creditCarryForward, note)
      : money(`صافي آخر إقرار (${period})`, vat.netPayable, note);
  }
  const annual = group === 'annual' ? (calibration.annualHistory[0] ?? annualSummary(latest)) : undefined;
  if (annual)
    return money(
      `إجمالي ضريبة ${annual.year} (شاملة المساهمة التكافلية)`,
      annual.totalTaxAndSolidarity,
      `إيرادات ${annual.year}: ${moneyText(annual.grossRevenue)} ج.م · صافي ربح ${moneyText(annual.netProfit)} ج.م`,
    );
  if (latest && !isStub(latest) && group !== 'vat10' && group !== 'annual' && latest.netPayable > 0) {
    const period = ('periodLabelAr' in latest && latest.periodLabelAr) || latestPeriodLabelAr;
    return money(`آخر إقرار (${period})`, latest.netPayable);
  }
  if (cashPaidTotal > 0) return money('إجمالي المسدّد نقداً', cashPaidTotal);
  return {
    headlineMetricLabel: '',
    headlineMetricValue: null,
    headlineMetricIsMoney: true,
    secondaryNote: '',
  };
}

function money(label: string, value: number, note = ''): CardFigures {
  return {
    headlineMetricLabel: label,
    headlineMetricValue: value,
    headlineMetricIsMoney: true,
    secondaryNote: note,
  };
}
