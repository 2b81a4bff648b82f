import type { FiledVatReturn } from '../tax-engine/vat/vat-series';

/** A filed annual return, as the core-taxation portal holds it. */
export interface FiledAnnualReturn {
  year: string;
  bundleId: string;
  formCode: string;
  formTypeId: string;
  isAmended?: boolean;
  profitMethod: string;
  grossProfitRatePct: number;
  grossRevenue: number;
  netProfit: number;
  netPayable: number;
  solidarityContribution: number;
  totalTaxAndSolidarity: number;
  receiptDate: string;
  filingDate: string;
}

/** What the core-taxation portal's data says of the company's accounting. */
export interface SapCalibration {
  calibrated: boolean;
  profitMethodLabelAr: string;
  consistentYears: readonly string[];
  activityName: string;
  taxOffice: string;
  payrollEndedDate: string;
  hasEmployees: boolean | null;
  whtActive: boolean;
  /** By period key. */
  vatFiledByPeriod: Record<string, FiledVatReturn>;
  annualHistory: readonly FiledAnnualReturn[];
}

/** The company's position on the core-taxation portal, as far as the books read it. */
export interface SapSnapshot {
  calibration?: SapCalibration;
  paymentLedger?: {
    actualPayments?: readonly {
      group: string;
      year: string;
      invoiceDate: string;
      absAmount: number;
      invoiceId: string;
    }[];
    byAccountYear?: readonly { year: string }[];
  };
  periodMatrix?: readonly { year: string }[];
  obligations?: readonly { year?: string; periodKey?: string }[];
}
