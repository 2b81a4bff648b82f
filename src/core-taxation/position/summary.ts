/*
 * Reduces a position's lists to counts and totals. summaryOf needs the finished obligations and
 * alerts, so it runs last and again when they change, as in withFiledInBooks. openClaims stands
 * apart because positionFrom needs its result earlier, to decide on the claims alert; summaryOf
 * repeats it on the same invoices and accounts, so both show the same amount.
 */
import { type SapContractAccount, type SapInvoiceRow, sumOf } from './accounts';
import type { SapAlert } from './alerts';
import type { SapBundle } from './bundles';
import type { SapTaxLiability } from './liabilities';
import type { SapObligation } from './obligations';
import type { SapPeriodRow } from './period-matrix';

/** The counts and totals of a position. */
export interface SapSummary {
  totalBundles: number;
  filedBundles: number;
  draftBundles: number;
  registeredTaxTypesCount: number;
  /**
   * The liabilities that haven't ended: the total less the ended ones, so isActive isn't
   * consulted.
   */
  activeLiabilitiesCount: number;
  endedLiabilitiesCount: number;
  closedPeriodsCount: number;
  openPeriodsCount: number;
  /**
   * Includes the overdue and urgent ones counted below; those with another urgency, such as
   * 'soon', show up only here.
   */
  openObligations: number;
  overdueObligations: number;
  urgentObligations: number;
  certificateRemindersCount: number;
  alertsCount: number;
  criticalAlertsCount: number;
  correspondencesCount: number;
  currentBalance: number;
  openDebits: number;
  openCredits: number;
  openCollectable: number;
  openClaimsCount: number;
  /**
   * Can be above 0 while the count is 0, when only the accounts show the debt.
   */
  openClaimsAmount: number;
  parsedSummariesCount: number;
}

interface Summarized {
  taxLiabilities: readonly SapTaxLiability[];
  registeredTaxTypes: readonly object[];
  bundles: readonly SapBundle[];
  periodMatrix: readonly SapPeriodRow[];
  obligations: readonly SapObligation[];
  certificateReminders: readonly SapObligation[];
  alerts: readonly SapAlert[];
  correspondences: readonly object[];
  contractAccounts: readonly SapContractAccount[];
  invoices: readonly SapInvoiceRow[];
  formSummaries: object;
}

export function summaryOf(position: Summarized): SapSummary {
  const { taxLiabilities, bundles, periodMatrix, alerts, contractAccounts } = position;
  const open = position.obligations.filter(({ isClosed }) => !isClosed);
  const ended = taxLiabilities.filter(({ isEnded }) => isEnded).length;
  const closedPeriodsCount = periodMatrix.filter(({ state }) => state === 'filed').length;
  // Counts among the open ones only, so a closed obligation never adds to overdue or urgent.
  const urgentCount = (urgency: string) => open.filter((obligation) => obligation.urgency === urgency).length;
  return {
    totalBundles: bundles.length,
    filedBundles: bundles.filter(({ isFiled }) => isFiled).length,
    draftBundles: bundles.filter(({ statusState }) => statusState === 'draft').length,
    registeredTaxTypesCount: position.registeredTaxTypes.length,
    activeLiabilitiesCount: taxLiabilities.length - ended,
    endedLiabilitiesCount: ended,
    closedPeriodsCount,
    openPeriodsCount: periodMatrix.length - closedPeriodsCount,
    openObligations: open.length,
    overdueObligations: urgentCount('overdue'),
    urgentObligations: urgentCount('urgent'),
    certificateRemindersCount: position.certificateReminders.length,
    alertsCount: alerts.length,
    criticalAlertsCount: alerts.filter(({ severity }) => severity === 'critical' || severity === 'high')
      .length,
    correspondencesCount: position.correspondences.length,
    currentBalance: sumOf(contractAccounts, (account) => account.currentBalance),
    openDebits: sumOf(contractAccounts, (account) => account.openDebits),
    openCredits: sumOf(contractAccounts, (account) => account.openCredits),
    openCollectable: sumOf(contractAccounts, (account) => account.openCollectable),
    ...openClaims(position.invoices, contractAccounts),
    parsedSummariesCount: Object.keys(position.formSummaries).length,
  };
}

/** What is still to be paid: the accounts may show a debit that the list of claims lacks, and no credit covers. */
export function openClaims(invoices: readonly SapInvoiceRow[], accounts: readonly SapContractAccount[]) {
  // Rows with a remaining amount of 0 or less are left out, so a negative one doesn't lower the
  // total.
  const claims = invoices.filter(({ amountRemaining }) => amountRemaining > 0);
  // The larger figure is taken, not the sum, as both may hold the same debt. Claims of 300 and 200
  // make 500; an account with debits of 800 and credits of -100 makes 700: the result is 2 claims
  // and 700. Each account stops at 0, so one's surplus credit doesn't cover another's debit.
  return {
    openClaimsCount: claims.length,
    openClaimsAmount: Math.max(
      sumOf(claims, ({ amountRemaining }) => amountRemaining),
      // Some portals write credits as negative amounts.
      sumOf(accounts, ({ openDebits, openCredits }) => Math.max(openDebits - Math.abs(openCredits), 0)),
    ),
  };
}
