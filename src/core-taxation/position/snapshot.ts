import { type Fields, fieldsOf, isFields, listOf } from '../../shared/records';
import { numeric } from '../../tax-engine/cents';
import { type FilingsMap, filingStateOf } from '../../tax-engine/filings/filing-records';
import { timeOr, utcDate } from '../../tax-engine/periods';
import { trimmed } from '../../tax-engine/reading';
import { PORTAL_ID } from '../portals';
import {
  contractAccountsFrom,
  paymentLedgerFrom,
  type SapContractAccount,
  type SapPaymentLedger,
} from './accounts';
import {
  alertFeed,
  certificateWarnings,
  claimsAlert,
  letterAlert,
  returnWarnings,
  type SapAlert,
  subscriptionAlert,
} from './alerts';
import { deriveAutoCalibration, type SapCalibration } from './calibration';
import type { Read, RequestStats, SapRawCollections } from './collections';
import type { FormSummaries } from './form-summaries';
import { stateOn } from './liabilities';
import { asOf, obligationsFrom, type SapObligation } from './obligations';
import { type Parts, partsFrom } from './parts';
import { periodMatrixFrom, type SapPeriodRow } from './period-matrix';
import { daysSinceReading } from './reading-age';
import { openClaims, type SapSummary, summaryOf } from './summary';
import type { SapTaxType } from './tax-types';

/** One company's position on the core-taxation portal, as of the day on which it was read. */
export interface SapSnapshot extends Omit<Parts, 'portalObligations' | 'accountAlerts' | 'notifications'> {
  version: 3;
  portalId: string;
  syncedAt: number;
  summary: SapSummary;
  registeredTaxTypes: SapTaxType[];
  periodMatrix: SapPeriodRow[];
  obligations: SapObligation[];
  certificateReminders: SapObligation[];
  alerts: SapAlert[];
  paymentLedger: SapPaymentLedger;
  formSummaries: FormSummaries;
  requestStats: RequestStats;
  /**
   * What couldn't be read this time, with the time of what stands in its place: 0 when nothing does. Positions that
   * earlier versions stored don't tell.
   */
  staleParts?: Partial<Record<Read, number>>;
  calibration: SapCalibration;
}

interface Options {
  now?: Date;
  /** The position before; it lends its parts where this reading lacks them, if it is the same taxpayer's. */
  earlier?: SapSnapshot;
}

/** The whole position, from what the portal answered. */
export function normalizeSapSnapshot(
  collected: Partial<SapRawCollections> | null | undefined,
  options: Options = {},
): SapSnapshot {
  const raw = fieldsOf(collected);
  const now = timeOr(options.now);
  const requestStats = isFields(raw.requestStats)
    ? (raw.requestStats as unknown as RequestStats)
    : { totalRequests: 0, elapsedMs: 0, readOnly: true as const };
  const before = options.earlier?.taxpayer.accountId === raw.accountId ? options.earlier : undefined;
  const unread = [...new Set([...(requestStats.unread ?? []), ...vanished(raw, before)])];
  const parts = partsFrom(raw, now, unread, before && partsOf(before, now));
  const syncedAt = numeric(raw.syncedAt) || now.getTime();
  const formSummaries = { ...fieldsOf(raw.formSummaries) } as FormSummaries;
  const position = positionFrom({ ...parts, formSummaries, syncedAt }, now);
  const calibration = deriveAutoCalibration(position);
  return {
    version: 3,
    portalId: trimmed(raw.portalId) || PORTAL_ID,
    ...position,
    taxpayer: { ...parts.taxpayer, taxOffice: parts.taxpayer.taxOffice || calibration.taxOffice },
    requestStats,
    staleParts: Object.fromEntries(
      unread.map((read) => [read, before ? (before.staleParts?.[read] ?? before.syncedAt) : 0]),
    ),
    calibration,
  };
}

/** What there is only ever becomes more: a list that is empty now and wasn't before is no answer. */
function vanished(raw: Fields, before: SapSnapshot | undefined): Read[] {
  const withBalance = (accounts: readonly SapContractAccount[] = []) =>
    accounts.filter(({ isBalanceUnknown }) => !isBalanceUnknown);
  const lists: [Read, unknown, readonly object[] | undefined][] = [
    ['FormBundles', raw.formBundles, before?.bundles],
    ['ContractObjects', raw.contractObjects, before?.taxLiabilities],
    ['Invoices', raw.invoices, before?.invoices],
    [
      'ContractAccounts',
      withBalance(contractAccountsFrom(raw.contractAccounts)),
      withBalance(before?.contractAccounts),
    ],
  ];
  return lists
    .filter(([, now, earlier = []]) => listOf(now).length === 0 && earlier.length > 0)
    .map(([read]) => read);
}

/** What follows from the portal's answers on a day. */
function positionFrom(read: Parts & Pick<SapSnapshot, 'formSummaries' | 'syncedAt'>, now: Date) {
  const { portalObligations, accountAlerts, notifications, ...parts } = read;
  const matrix = periodMatrixFrom(parts.bundles, parts.taxLiabilities, portalObligations, now);
  const { obligations, certificateReminders } = obligationsFrom(portalObligations, matrix.unfiled);
  const readOn = utcDate(new Date(parts.syncedAt));
  const { openClaimsCount, openClaimsAmount } = openClaims(parts.invoices, parts.contractAccounts);
  const position = {
    ...parts,
    registeredTaxTypes: matrix.types,
    periodMatrix: matrix.rows,
    obligations,
    certificateReminders,
    alerts: alertFeed([
      ...accountAlerts,
      ...notifications,
      ...parts.correspondences.map(letterAlert),
      ...returnWarnings(obligations),
      ...certificateWarnings(certificateReminders),
      ...(parts.taxpayer.subscActive === false ? [subscriptionAlert(readOn)] : []),
      ...(openClaimsAmount > 0 ? [claimsAlert(openClaimsCount, openClaimsAmount, readOn)] : []),
    ]),
    paymentLedger: paymentLedgerFrom(parts.invoices),
  };
  return { ...position, summary: summaryOf(position) };
}

/** A position on a later day than that of its reading: returns have become due since, as far as it knows. */
export function positionOn(now: Date, snapshot: SapSnapshot): SapSnapshot {
  if (daysSinceReading(snapshot, now) === 0) return snapshot;
  const position = positionFrom({ ...snapshot, ...partsOf(snapshot, now) }, now);
  return { ...snapshot, ...position, calibration: deriveAutoCalibration(position) };
}

/**
 * The position with the returns that the owner has marked as filed in the books since it was read. The next reading
 * tells whether the portal has them.
 */
export function withFiledInBooks(snapshot: SapSnapshot, filings: FilingsMap): SapSnapshot {
  const isFiled = ({ isClosed, quorvaKeyPrefix, periodKey }: SapObligation) => {
    const { filed, sapMissingReturn } = filingStateOf(filings, `${quorvaKeyPrefix}:${periodKey}`);
    return !isClosed && filed === true && !sapMissingReturn;
  };
  const filed = snapshot.obligations.filter(isFiled);
  if (!filed.length) return snapshot;
  const warnings = new Set(returnWarnings(filed).map(({ id }) => id));
  const position = {
    ...snapshot,
    obligations: snapshot.obligations.map((obligation) =>
      filed.includes(obligation)
        ? {
            ...obligation,
            ...({ isClosed: true, urgency: 'filed' } as const),
            statusText: 'مُعلَّم في دفاترك كمقدَّم، ويتأكد مع التحديث القادم من ساب',
          }
        : obligation,
    ),
    alerts: snapshot.alerts.filter(({ id }) => !warnings.has(id)),
  };
  return { ...position, summary: summaryOf(position) };
}

/** The parts that an earlier position was made of, as they stand now. */
function partsOf(snapshot: SapSnapshot, now: Date): Parts {
  const alertsOf = (wanted: string) => snapshot.alerts.filter(({ source }) => source === wanted);
  return {
    ...snapshot,
    taxLiabilities: snapshot.taxLiabilities.map((liability) => ({
      ...liability,
      ...stateOn(utcDate(now), liability.endDate),
    })),
    portalObligations: [...snapshot.obligations, ...snapshot.certificateReminders]
      .filter(({ source }) => source === 'sap_obligation')
      .map((obligation) => asOf(now, obligation)),
    accountAlerts: alertsOf('sap_account_alert'),
    notifications: alertsOf('sap_trm_notification'),
  };
}

/** The snapshot with more returns read. */
export function withSummaries(snapshot: SapSnapshot, formSummaries: FormSummaries): SapSnapshot {
  const read = { ...snapshot, formSummaries };
  return {
    ...read,
    summary: { ...snapshot.summary, parsedSummariesCount: Object.keys(formSummaries).length },
    calibration: deriveAutoCalibration(read),
  };
}
