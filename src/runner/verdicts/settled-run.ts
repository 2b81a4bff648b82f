/*
 * Brings verdicts that arrive late to the owner's eyes. For invoices it adds them to the counts in
 * the run's record, words a sentence from the new totals, and then refreshes and marks the
 * portal's list if the tab shows it. For receipts it writes a text and sends a notice. A run in
 * progress keeps its phase in both cases.
 */
import { PORTAL_DOCS_URL } from '../../portal/calls/portal-tabs';
import type { Verdict } from '../../queue/invoice-queue';
import { counted, INVOICES, RECEIPTS } from '../../shared/arabic-count';
import { notifyOnce } from '../../shared/notify-once';
import { pause } from '../../shared/pause';
import { platform } from '../../shared/platform';
import type { RunRecord } from '../../submissions/records';
import { getRun, setRun } from '../../submissions/run-record';
import { loadSubmitted, pendingInvoices } from '../../submissions/submitted';
import { markRows } from './mark-rows';
import type { Settled } from './poll-statuses';

const RUN_NAV_DELAY_MS = 800;

/** Shows verdicts that came in after a run: in the run's record, and on the portal's list where that is open. */
export async function applySettledStatusRunUpdate(tabId: number, settled: readonly Settled[]): Promise<void> {
  if (settled.length === 0) return;
  const pending = pendingInvoices(await loadSubmitted());
  const run = await getRun();
  const count = (verdict: Verdict) => settled.filter((one) => one.verdict === verdict).length;
  // Added to what the run already counted: two valid before and one now make three. The same
  // verdict passed twice would count twice; withdrawn documents enter neither sum.
  const valid = (run.portal_valid ?? 0) + count('valid');
  const invalid = (run.portal_invalid ?? 0) + count('invalid');
  await setRun({
    tabId,
    ...((run.phase ?? 'idle') === 'idle' && { phase: 'done' }),
    portal_pending: pending,
    portal_valid: valid,
    portal_invalid: invalid,
    ...verdictOf(pending, valid, invalid),
  });
  // The record is written by now, so a closed tab costs only the highlighting.
  await refreshList(tabId, settled).catch(() => undefined);
}

function verdictOf(
  pending: number,
  valid: number,
  invalid: number,
): Pick<RunRecord, 'portal_state' | 'text'> {
  // Pending outweighs the rest, and valid outweighs invalid: three valid and one invalid with none
  // pending give "valid", while the text names both.
  const portal_state = pending ? 'submitted' : valid ? 'valid' : invalid ? 'invalid' : '';
  const settled = [
    valid && `قبلت ${counted(valid, INVOICES)}`,
    invalid && `رفضت ${counted(invalid, INVOICES)}`,
  ].filter(Boolean);
  const waiting = pending ? `${counted(pending, INVOICES)} قيد المراجعة…` : '';
  // Nothing valid or invalid was counted, so the documents are either still waiting or were
  // withdrawn.
  if (settled.length === 0)
    return { portal_state, text: waiting || 'الفاتورة اتلغت على البوابة أو رفضها العميل.' };
  const rest = waiting ? `، وفاضل ${waiting}` : invalid ? '. راجع سبب الرفض في كورفالين.' : ' ✓';
  return { portal_state, text: `البوابة ${settled.join(' و')}${rest}` };
}

/** Their run is over, so the owner gets a notice, too. */
export async function showInvalidReceipts(count: number): Promise<void> {
  const text = `البوابة رفضت ${counted(count, RECEIPTS)} بعد المراجعة. السبب جنب كل إيصال في كورفالين: صلّحه واضغط «جرّب تاني».`;
  const { phase = 'idle' } = await getRun();
  // The text of a run in progress is not overwritten; the notice goes out either way.
  if (phase === 'idle') await setRun({ text });
  await notifyOnce('qv-receipts-invalid', 'إيصالات اترفضت من البوابة', text);
}

/**
 * Dots are taken literally, and the lookahead refuses a longer word: the address may go on with
 * "/" or "?", but not with a letter or digit.
 */
const DOCUMENTS_LIST = new RegExp(`^${PORTAL_DOCS_URL.replaceAll('.', '\\.')}(?!\\w)`);

async function refreshList(tabId: number, settled: readonly Settled[]): Promise<void> {
  const { url = '' } = await platform.tabs.get(tabId);
  if (!DOCUMENTS_LIST.test(url)) return;
  // Loading the tab's own address again keeps its path and query. Marking has to come afterwards,
  // since marks do not survive a new page.
  await platform.tabs.update(tabId, { url });
  await pause(RUN_NAV_DELAY_MS);
  await markRows(tabId, settled);
}
