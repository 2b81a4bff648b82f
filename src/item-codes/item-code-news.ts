/*
 * Turns the stored requests and the list of decision events into one summary pill and the rows
 * beneath it. Requests count only while they wait; how a request ended is told by its event alone,
 * so a settled request without an event leaves no row. Both inputs are untyped and are read
 * through the record helpers before rows are made of them.
 */
import { type Fields, fieldsOf, listOf, textOf } from '../shared/records';

interface Pill {
  text: string;
  tone: 'bad' | 'ok' | 'wait';
}

interface CodeRow {
  state: 'approved' | 'rejected' | 'pending';
  name: string;
  /** Why the authority refused it. */
  reason: string;
  code: string;
}

export interface ItemCodeNews {
  pill: Pill;
  /** Decisions first. */
  rows: CodeRow[];
  hasDecisions: boolean;
}

export const ROW_PILLS: Record<CodeRow['state'], Pill> = {
  approved: { text: 'تمت الموافقة ✓ — جاهز للفواتير', tone: 'ok' },
  rejected: { text: 'مرفوض من الضرائب ✕', tone: 'bad' },
  pending: { text: 'بانتظار موافقة الضرائب ⏳', tone: 'wait' },
};

/** Null when no request waits and no decision is new. */
export function itemCodeNews(state: unknown, events: unknown): ItemCodeNews | null {
  const decisions = listOf(events).map(decisionRow);
  const waiting = listOf(fieldsOf(state).requests).map(fieldsOf).filter(isWaiting).map(requestRow);
  if (!decisions.length && !waiting.length) return null;
  return {
    pill: summary(decisions, waiting.length),
    rows: [...decisions, ...waiting],
    hasDecisions: decisions.length > 0,
  };
}

function summary(decisions: readonly CodeRow[], waiting: number): Pill {
  // One refusal outweighs everything else. The approval text therefore needs no refusal and
  // nothing waiting: one approval beside one waiting request reads as 1 waiting.
  if (decisions.some(({ state }) => state === 'rejected')) return { text: 'يوجد كود مرفوض', tone: 'bad' };
  if (!waiting) return { text: 'تمت الموافقة ✓', tone: 'ok' };
  return { text: `${waiting} بانتظار موافقة الضرائب`, tone: 'wait' };
}

function isWaiting({ status }: Fields): boolean {
  // A request without a status counts as waiting, the same as "Submitted" or "pending" in any
  // letter case.
  return ['', 'submitted', 'pending'].includes(textOf(status).toLowerCase());
}

function requestRow({ itemCode, codeNameAr, codeName }: Fields): CodeRow {
  const code = textOf(itemCode);
  return { state: 'pending', name: textOf(codeNameAr) || textOf(codeName) || code, reason: '', code };
}

function decisionRow(event: unknown): CodeRow {
  const { itemCode, name_ar, status, reason } = fieldsOf(event);
  const code = textOf(itemCode);
  // The exact text "Approved" makes an approval; an event with any other status becomes a rejected
  // row.
  return {
    state: status === 'Approved' ? 'approved' : 'rejected',
    name: textOf(name_ar) || code,
    reason: textOf(reason),
    code,
  };
}
