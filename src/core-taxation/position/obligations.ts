/*
 * Builds the list of returns that are due and, apart from it, the reminders about certificates and
 * other papers. Portal rows are classified, dated and given a state for the day; rows of the
 * period matrix that lack a filed return are then added where the portal's list doesn't already
 * speak of the same category and period. Both lists end up sorted by urgency and then by date.
 */
import { type Fields, fieldsOf, listOf, textOf } from '../../shared/records';
import { compareText, trimmed } from '../../tax-engine/reading';
import { detectEntityTypeFromAnnualMeta } from './entity-type';
import { classifySapForm, type SapFormClass } from './form-class';
import type { SapPeriodRow } from './period-matrix';
import { computeEgyptianDueDate, daysDiffFromToday, parseSapPeriod } from './periods';
import { compareUrgency, type Urgency, urgencyBy } from './urgency';
import { parseSapDate } from './values';

/** A return that is due, or a certificate or notice that the portal reminds of. */
export interface SapObligation {
  id: string;
  source: 'sap_obligation' | 'sap_draft' | 'active_liability_gap';
  /** Whether the portal itself says so. */
  authoritative: boolean;
  /**
   * Decides how a reminder is treated: only `certificate_validity` is judged by its date.
   */
  kind: SapFormClass['subKind'];
  isTaxReturn: boolean;
  filingObligationId?: string;
  formTypeId: string;
  formName: string;
  shortLabelAr: string;
  category: string;
  quorvaKeyPrefix: string;
  revenueType?: string;
  revenueTypeDesc?: string;
  periodId?: string;
  periodKey: string;
  periodLabelAr: string;
  /**
   * Empty when neither the portal nor the law gives a date.
   */
  dueDate: string;
  receiptDate?: string;
  daysLeft: number | null;
  isClosed: boolean;
  clearingReason?: string;
  bundleId?: string;
  urgency: Urgency;
  statusText: string;
  dismissible?: boolean;
}

interface Obligations {
  /** Returns only, the most urgent first. */
  obligations: SapObligation[];
  /** Everything else that the portal lists as an obligation. */
  certificateReminders: SapObligation[];
}

/** What the portal lists, with the periods that lack their return although it doesn't. */
export function obligationsFrom(
  listed: readonly SapObligation[],
  unfiled: readonly SapPeriodRow[],
): Obligations {
  const returns = listed.filter(({ isTaxReturn }) => isTaxReturn);
  // Two sets of keys, because a closed obligation settles a period for which no return is found,
  // but not one whose return was rejected. `open` is the part of `known` that still waits for a
  // return.
  const known = new Set(returns.map(keyOf));
  const open = new Set(returns.filter(({ isClosed }) => !isClosed).map(keyOf));
  const found: SapObligation[] = [];
  for (const row of unfiled) {
    const obligation = fromRow(row);
    // A return that was rejected after the portal had closed its obligation is due again.
    const isListed = isRejected(row) ? open : known;
    if (isListed.has(keyOf(obligation))) continue;
    // Added to both sets, so that a second row with the same key is skipped whichever set it is
    // checked against.
    known.add(keyOf(obligation));
    open.add(keyOf(obligation));
    found.push(obligation);
  }
  // Closed returns stay in the list with the urgency `filed`. The spread and the filter make new
  // arrays, so sorting leaves `listed` as it was.
  return {
    obligations: [...returns, ...found].sort(byUrgency),
    certificateReminders: listed.filter(({ isTaxReturn }) => !isTaxReturn).sort(byUrgency),
  };
}

export function portalObligationsFrom(rows: unknown, now: Date): SapObligation[] {
  return listOf(rows).map((row, index) => asOf(now, fromPortal(fieldsOf(row), index)));
}

/**
 * The facts that don't depend on the day; `asOf` adds the rest.
 */
type Undated = Omit<SapObligation, 'daysLeft' | 'urgency' | 'statusText' | 'dismissible'>;

/** An obligation as it stands on a day. */
export function asOf(now: Date, obligation: Undated): SapObligation {
  // The days come first because both state functions read them.
  const daysLeft = daysDiffFromToday(obligation.dueDate, now);
  const state = obligation.isTaxReturn ? returnState : reminderState;
  return { ...obligation, daysLeft, ...state({ ...obligation, daysLeft }) };
}

/**
 * An obligation without a date gets 9999-99-99 for the comparison and so comes after the dated
 * ones of equal urgency.
 */
function byUrgency(a: SapObligation, b: SapObligation): number {
  return (
    compareUrgency(a.urgency, b.urgency) || compareText(a.dueDate || '9999-99-99', b.dueDate || '9999-99-99')
  );
}

/**
 * Without a period two obligations of one category can't be told to be the same, so each keeps its
 * own id as key.
 */
function keyOf({ category, periodKey, id }: SapObligation): string {
  return periodKey ? `${category}:${periodKey}` : id;
}

/** Only a rejected return leaves its period as if there were none. */
function isRejected({ state, bundleId }: SapPeriodRow): boolean {
  // `rowFrom` gives `open` or `overdue` only when there is no return or the one that stands was
  // rejected. A bundle id therefore singles out the rejected case.
  return bundleId !== '' && (state === 'open' || state === 'overdue');
}

function fromPortal(row: Fields, index: number): Undated {
  const period = parseSapPeriod(row.PeriodID, row.Period);
  const form = classifySapForm(row, period);
  const receiptDate = parseSapDate(row.ReceiptDate) ?? '';
  const entityType = detectEntityTypeFromAnnualMeta(form.code, form.labelAr);
  // The lawful date is worked out for returns only. It stands in when the portal's own `DueDate`
  // can't be read, and a reminder without a date stays undated.
  const lawful = form.isTaxReturn
    ? computeEgyptianDueDate(form.category, period.canonicalKey, entityType)
    : null;
  const dueDate = parseSapDate(row.DueDate) ?? lawful ?? '';
  // Any one sign closes the obligation: a submitted form, a clearing reason or, further down, a
  // receipt date. Text of blanks alone doesn't count.
  const isClosed = [row.FormBundleSubmitted, row.ClearingReason].some((text) => textOf(text).trim() !== '');
  // Where this or the period's id is empty, the row's index takes its place in `id`: the row at
  // index 3 with neither becomes `ob:3:3`. Such an id depends on the order of the portal's rows.
  const filingObligationId = trimmed(row.FilingObligationID);
  return {
    id: `ob:${filingObligationId || index}:${period.rawPeriodId || index}`,
    source: 'sap_obligation',
    authoritative: true,
    kind: form.subKind,
    isTaxReturn: form.isTaxReturn,
    filingObligationId,
    formTypeId: form.code,
    formName: form.labelAr,
    shortLabelAr: form.shortLabelAr,
    category: form.category,
    quorvaKeyPrefix: form.quorvaKeyPrefix,
    revenueType: trimmed(row.RevenueType),
    revenueTypeDesc: trimmed(row.RevenueTypeDescription),
    periodId: period.rawPeriodId,
    periodKey: period.canonicalKey,
    periodLabelAr: period.labelAr,
    dueDate,
    receiptDate,
    isClosed: isClosed || receiptDate !== '',
    clearingReason: trimmed(row.ClearingReason),
  };
}

type Dated = Undated & { daysLeft: number | null };
type State = Pick<SapObligation, 'urgency' | 'statusText' | 'dismissible'>;

/**
 * Being closed outweighs the date, so a return closed after its due date isn't shown as late.
 */
function returnState({ isClosed, daysLeft }: Dated): State {
  if (isClosed) return { urgency: 'filed', statusText: 'مغلق ومقدَّم ✓' };
  const urgency = urgencyBy(daysLeft);
  const isLate = urgency === 'overdue';
  return { urgency, statusText: isLate ? 'إقرار مفتوح ومتأخر على ساب' : 'إقرار مفتوح على ساب' };
}

/**
 * Papers other than certificates are mere information that can be dismissed, whatever their date.
 * A certificate is overdue from -1 day, `soon` from 0 to 60 and `valid` from 61; without a date it
 * also counts as `valid` and shows a dash.
 */
function reminderState({ kind, daysLeft, dueDate }: Dated): State {
  if (kind !== 'certificate_validity')
    return {
      urgency: 'info',
      statusText: 'تذكير إداري من ساب (استلام مستند من المأمورية — ليس إقراراً ضريبياً)',
      dismissible: true,
    };
  if (daysLeft !== null && daysLeft < 0)
    return { urgency: 'overdue', statusText: 'منتهية الصلاحية — يلزم التجديد' };
  const isNear = daysLeft !== null && daysLeft <= 60;
  return { urgency: isNear ? 'soon' : 'valid', statusText: `سارية حتى ${dueDate || '—'}` };
}

/** A period that lacks its return although the portal lists no obligation for it. */
function fromRow(row: SapPeriodRow): SapObligation {
  // A draft exists on the portal, which makes the obligation authoritative. Any other row is
  // inferred from the periods. The prefix of the id keeps the two sources apart.
  const isDraft = row.state === 'draft';
  return {
    id: `${isDraft ? 'draft' : 'gap'}:${row.filingKey}`,
    source: isDraft ? 'sap_draft' : 'active_liability_gap',
    authoritative: isDraft,
    kind: 'tax_return',
    isTaxReturn: true,
    formTypeId: row.formTypeId,
    formName: row.formName,
    shortLabelAr: row.shortLabelAr,
    category: row.category,
    quorvaKeyPrefix: row.quorvaKeyPrefix,
    periodKey: row.periodKey,
    periodLabelAr: row.periodLabelAr,
    dueDate: row.dueDate,
    daysLeft: row.daysLeft,
    isClosed: false,
    bundleId: row.bundleId,
    urgency: row.urgency,
    statusText: row.statusText,
  };
}
