import { compareText } from '../../tax-engine/reading';
import type { VatRhythm } from '../../tax-engine/vat/vat-rhythm';
import { getArchiveProgressCounts, type SapArchiveCounts } from './archive-targets';
import type { SapBundle } from './bundles';
import { entityTypeOfForm, entityTypeOfRegistration } from './entity-type';
import {
  annualSummary,
  type FormSummaries,
  readSummaries,
  type SapAnnualSummary,
  type SapEntityType,
  type SapProfitMethod,
  type SapVat10Summary,
  vatSummary,
} from './form-summaries';
import { heldLiabilities, type SapTaxLiability } from './liabilities';
import type { SapObligation } from './obligations';
import { lastMonthOf, monthsOfPeriod } from './periods';

export type AnnualHistoryEntry = SapAnnualSummary & { receiptDate: string };
export type VatHistoryEntry = SapVat10Summary & { receiptDate: string };

/** What the portal's data say about the company's accounting settings, and its filed returns. */
export interface SapCalibration {
  /** Whether anything was learnt. */
  calibrated: boolean;
  entityType: SapEntityType;
  entitySource: 'sap_annual_form' | 'sap_bundle_meta' | 'sap_contract_object' | 'default';
  profitMethod: SapProfitMethod;
  profitMethodLabelAr: string;
  grossProfitRatePct: number;
  consistentYears: string[];
  /** Null, as `whtActive`, while the company's liabilities are not known. */
  hasEmployees: boolean | null;
  payrollEndedDate: string;
  whtActive: boolean | null;
  whtEndedDate: string;
  vatActive: boolean;
  /** Of the newest VAT return that was filed or is asked for; empty while there is none. */
  vatFrequency: VatRhythm | '';
  /** The first month of the returns that have had this rhythm without a break, empty where none had another; and their last. */
  vatFrequencySince: string;
  vatFrequencyUntil: string;
  activityName: string;
  taxOffice: string;
  latestVatPeriodKey: string;
  latestVatNetPayable: number;
  latestVatCarryForward: number;
  annualHistory: AnnualHistoryEntry[];
  vatHistory: VatHistoryEntry[];
  vatFiledByPeriod: Record<string, VatHistoryEntry>;
  unparsedVatCount: number;
  totalFiledVatPeriods: number;
  archiveTotalCount: SapArchiveCounts['totalTargetCount'];
  archiveParsedCount: SapArchiveCounts['parsedCount'];
  archiveRemainingCount: SapArchiveCounts['remainingCount'];
}

/** The parts of a snapshot that it is worked out from. */
export interface CalibrationSource {
  taxLiabilities: readonly SapTaxLiability[];
  bundles: readonly SapBundle[];
  obligations: readonly SapObligation[];
  formSummaries: FormSummaries;
  taxpayer: { taxOffice: string };
}

export function deriveAutoCalibration(snapshot: CalibrationSource): SapCalibration {
  const { taxLiabilities, bundles, obligations, taxpayer } = snapshot;
  const summaries = readSummaries(snapshot.formSummaries);
  const held = heldLiabilities(taxLiabilities);
  const annualReturns = latestFiled(bundles, 'annual');
  const vatReturns = latestFiled(bundles, 'vat10');
  const annualHistory = annualReturns.flatMap((bundle) => {
    const summary = annualSummary(summaries[bundle.bundleId]);
    return summary
      ? [{ ...summary, year: summary.year || bundle.periodKey, ...receiptOf(bundle, summary) }]
      : [];
  });
  const vatHistory = vatReturns.flatMap((bundle) => {
    const summary = vatSummary(summaries[bundle.bundleId]);
    return summary ? [{ ...summary, periodKey: bundle.periodKey, ...receiptOf(bundle, summary) }] : [];
  });

  const entity = entityOf({ annualHistory, bundles, taxLiabilities });
  const newest = annualHistory[0];
  const profitMethod = newest?.profitMethod ?? 'books';
  const grossProfitRatePct = newest?.grossProfitRatePct ?? 0;
  const [payroll, withholding, vat] = ['payroll', 'wht41', 'vat10'].map((group) => held.get(group));
  const isActive = (liability: SapTaxLiability | undefined) =>
    taxLiabilities.length > 0 ? liability?.isActive === true : null;
  const archive = getArchiveProgressCounts(bundles, summaries);
  return {
    calibrated:
      entity.entitySource !== 'default' ||
      annualHistory.length > 0 ||
      vatHistory.length > 0 ||
      taxLiabilities.length > 0,
    ...entity,
    profitMethod,
    profitMethodLabelAr: profitMethodLabel(profitMethod, grossProfitRatePct),
    grossProfitRatePct,
    consistentYears: annualHistory
      .filter(
        (entry) =>
          entry.profitMethod === profitMethod &&
          Math.abs(entry.grossProfitRatePct - grossProfitRatePct) < 0.01,
      )
      .map(({ year }) => year),
    hasEmployees: isActive(payroll),
    payrollEndedDate: endOf(payroll),
    whtActive: isActive(withholding),
    whtEndedDate: endOf(withholding),
    vatActive: vat?.isActive ?? vatReturns.length > 0,
    ...rhythmOf([...vatReturns, ...obligations.filter(isVatOfPortal)]),
    activityName: newest?.activity ?? '',
    taxOffice: newest?.taxOffice || vatHistory[0]?.taxOffice || taxpayer.taxOffice,
    latestVatPeriodKey: vatHistory[0]?.periodKey ?? '',
    latestVatNetPayable: vatHistory[0]?.netPayable ?? 0,
    latestVatCarryForward: vatHistory[0]?.creditCarryForward ?? 0,
    annualHistory,
    vatHistory,
    vatFiledByPeriod: Object.fromEntries(vatHistory.map((entry) => [entry.periodKey, entry])),
    unparsedVatCount: vatReturns.length - vatHistory.length,
    totalFiledVatPeriods: vatReturns.length,
    archiveTotalCount: archive.totalTargetCount,
    archiveParsedCount: archive.parsedCount,
    archiveRemainingCount: archive.remainingCount,
  };
}

/** The return that counts for each period of a category, the period that ends last first. */
function latestFiled(bundles: readonly SapBundle[], category: string): SapBundle[] {
  const byPeriod = new Map<string, SapBundle>();
  for (const bundle of bundles)
    if (bundle.isFiled && bundle.category === category && bundle.periodKey && !byPeriod.has(bundle.periodKey))
      byPeriod.set(bundle.periodKey, bundle);
  return [...byPeriod.values()].sort((a, b) => comparePeriods(b.periodKey, a.periodKey));
}

/** Months, quarters and years by when they end. */
export function comparePeriods(a: string, b: string): number {
  return compareText(lastMonthOf(a), lastMonthOf(b)) || compareText(a, b);
}

function receiptOf({ bundleId, receiptDate }: SapBundle, { filingDate }: { filingDate: string }) {
  return { bundleId, receiptDate: receiptDate || filingDate };
}

function endOf(liability: SapTaxLiability | undefined): string {
  return liability?.isEnded ? liability.endDate : '';
}

function isVatOfPortal({ source, category }: SapObligation): boolean {
  return source === 'sap_obligation' && category === 'vat10';
}

/** A company that now has to file by the quarter may have filed by the month so far. */
function rhythmOf(
  periods: readonly { periodKey: string }[],
): Pick<SapCalibration, 'vatFrequency' | 'vatFrequencySince' | 'vatFrequencyUntil'> {
  const rhythmIn = (key: string) => (monthsOfPeriod(key).length > 1 ? 'quarterly' : 'monthly');
  const keys = periods
    .map(({ periodKey }) => periodKey)
    .filter((key) => monthsOfPeriod(key).length > 0)
    .sort(comparePeriods);
  const newest = keys.at(-1);
  if (!newest) return { vatFrequency: '', vatFrequencySince: '', vatFrequencyUntil: '' };
  const other = keys.findLastIndex((key) => rhythmIn(key) !== rhythmIn(newest));
  const since = other < 0 ? '' : monthsOfPeriod(keys[other + 1]!)[0]!;
  return {
    vatFrequency: rhythmIn(newest),
    vatFrequencySince: since,
    vatFrequencyUntil: lastMonthOf(newest),
  };
}

/** The kind of taxpayer as far as a filed return or a registration names it. */
function entityOf({
  annualHistory,
  bundles,
  taxLiabilities,
}: Pick<SapCalibration, 'annualHistory'> & Pick<CalibrationSource, 'bundles' | 'taxLiabilities'>): Pick<
  SapCalibration,
  'entityType' | 'entitySource'
> {
  const [newest] = latestFiled(bundles, 'annual');
  const ofForm = newest && entityTypeOfForm(newest.formTypeId, newest.formName);
  if (ofForm) {
    const [read] = annualHistory;
    return read?.detectedEntityType
      ? { entityType: read.detectedEntityType, entitySource: 'sap_annual_form' }
      : { entityType: ofForm, entitySource: 'sap_bundle_meta' };
  }
  const registration = heldLiabilities(taxLiabilities).get('annual');
  const named = registration && entityTypeOfRegistration(registration.description);
  return named
    ? { entityType: named, entitySource: 'sap_contract_object' }
    : { entityType: 'corp_106', entitySource: 'default' };
}

/** The same of a stored position, which an earlier version may have judged otherwise; undefined where nothing tells. */
export function provenEntity(position: Partial<CalibrationSource & { calibration: SapCalibration }> | null) {
  const { bundles = [], taxLiabilities = [], calibration } = position ?? {};
  const annualHistory = calibration?.annualHistory ?? [];
  const { entityType, entitySource } = entityOf({ annualHistory, bundles, taxLiabilities });
  return entitySource === 'default' ? undefined : entityType;
}

function profitMethodLabel(method: SapProfitMethod, rate: number): string {
  const labels: Partial<Record<SapProfitMethod, string>> = {
    gross_margin_307: `نموذج 101 — نسبة مجمل ربح تقديرية (${rate}% — جدول 5A بند 307)`,
    prof_10pct_510: 'نموذج 101 — مهن حرة وغير تجارية (خصم 10% تلقائي — جدول 6A بند 510)',
    sales_minus_purchases_301: 'نموذج 101 — صافي المبيعات مطروحاً منها المشتريات (بنود 301–303)',
    sme_flat: 'ضريبة قطعية / مبسطة (مشروعات صغيرة)',
  };
  return labels[method] ?? 'حسابات منتظمة (إيرادات − مصروفات فعلية)';
}
