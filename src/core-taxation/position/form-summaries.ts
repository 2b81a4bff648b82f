/** The figures of one filed return, read from its form. */

interface OfReturn {
  bundleId: string;
  formTypeId: string;
  fetchedAt: number;
}

export interface SapVat10Summary extends OfReturn {
  kind: 'vat10';
  formId: string;
  periodId: string;
  periodKey: string;
  periodLabelAr: string;
  filingDate: string;
  taxOffice: string;
  economicClass: string;
  salesInvoiceCount: number;
  purchInvoiceCount: number;
  salesGoods: number;
  salesServices: number;
  salesExports: number;
  salesExempt: number;
  salesTotal: number;
  outputVat: number;
  scheduleTaxDue: number;
  purchDomestic: number;
  purchImports: number;
  purchAdjDed: number;
  purchTotal: number;
  inputVat: number;
  periodDue: number;
  priorCredit: number;
  /** To be paid when positive, carried forward when negative. */
  netBalance: number;
  netPayable: number;
  creditCarryForward: number;
}

export type SapProfitMethod =
  'books' | 'gross_margin_307' | 'prof_10pct_510' | 'sales_minus_purchases_301' | 'sme_flat';

export type SapEntityType = 'natural_101' | 'natural_105' | 'corp_102' | 'corp_106';

export interface SapAnnualSummary extends OfReturn {
  kind: 'annual';
  year: string;
  formId: string;
  formCode: string;
  detectedEntityType: SapEntityType;
  isAmended: boolean;
  filingDate: string;
  activity: string;
  taxOffice: string;
  profitMethod: SapProfitMethod;
  grossProfitRatePct: number;
  workingDays: number;
  grossRevenue: number;
  purchasesReported: number;
  generalExpenses: number;
  netProfit: number;
  taxableIncome: number;
  taxDue: number;
  smeTax: number;
  priorCredit: number;
  whtCredits: number;
  advancePaid: number;
  netPayable: number;
  solidarityContribution: number;
  totalTaxAndSolidarity: number;
}

/** Of any other return: its largest base, tax and count. */
export interface SapGenericSummary extends OfReturn {
  /** The return's category. */
  kind: string;
  formId: string;
  formName: string;
  periodId: string;
  periodKey: string;
  periodLabelAr: string;
  filingDate: string;
  taxBase: number;
  netPayable: number;
  itemCount: number;
  hasParsedFigures: boolean;
  numericFieldCount: number;
}

/** Marks a return that gave no figures, so that it isn't read again. */
export interface SapSummaryStub extends OfReturn {
  kind: string;
  periodKey: string;
  periodLabelAr: string;
  noSummaryAvailable: true;
  /** The portal couldn't answer at that moment: the next sync asks again. */
  retry?: true;
}

export type SapParsedSummary = SapVat10Summary | SapAnnualSummary | SapGenericSummary;
export type SapFormSummary = SapParsedSummary | SapSummaryStub;
export type FormSummaries = Record<string, SapFormSummary>;

export function isStub(summary: SapFormSummary): summary is SapSummaryStub {
  return 'noSummaryAvailable' in summary;
}

/** Whether the portal couldn't answer when the return was asked for. */
export function isUnread(summary: SapFormSummary | undefined): boolean {
  return summary !== undefined && 'retry' in summary;
}

export function vatSummary(summary: SapFormSummary | undefined): SapVat10Summary | undefined {
  return summary?.kind === 'vat10' && !isStub(summary) ? (summary as SapVat10Summary) : undefined;
}

export function annualSummary(summary: SapFormSummary | undefined): SapAnnualSummary | undefined {
  return summary?.kind === 'annual' && !isStub(summary) ? (summary as SapAnnualSummary) : undefined;
}

/** Of any other kind, with figures. */
export function otherSummary(summary: SapFormSummary | undefined): SapGenericSummary | undefined {
  const isOther = summary && !isStub(summary) && summary.kind !== 'vat10' && summary.kind !== 'annual';
  return isOther && (summary as SapGenericSummary).hasParsedFigures
    ? (summary as SapGenericSummary)
    : undefined;
}

/** Without the returns that have to be asked for again. */
export function readSummaries(summaries: FormSummaries): FormSummaries {
  return Object.fromEntries(Object.entries(summaries).filter(([, summary]) => !isUnread(summary)));
}
