import { PORTAL_DOCS_URL } from '../../portal/calls/portal-tabs';
import type { Verdict } from '../../queue/invoice-queue';
import { counted, RECEIPTS } from '../../shared/arabic-count';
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
  await refreshList(tabId, settled).catch(() => undefined);
}

// The English words stand at the end of a sentence in Arabic: the mark keeps what follows on its side.
const RLM = '\u200F';

function verdictOf(
  pending: number,
  valid: number,
  invalid: number,
): Pick<RunRecord, 'portal_state' | 'text'> {
  if (pending > 0) {
    const text = `تم اعتماد ${valid} فاتورة على البوابة ومتبقي ${pending} فاتورة قيد المراجعة (Submitted)${RLM}…`;
    return { portal_state: 'submitted', text };
  }
  const refused = `البوابة رفضت الفاتورة بعد المراجعة (Invalid)${RLM} — راجع سبب الرفض في كورفالين.`;
  if (valid + invalid === 0)
    return { portal_state: '', text: 'الفاتورة اتلغت على البوابة أو رفضها المشتري.' };
  if (valid === 0) return { portal_state: 'invalid', text: refused };
  const accepted = `تم اعتماد الفاتورة على بوابة الضرايب بنجاح وتحوّلت من Submitted${RLM} إلى Valid${RLM} ✓ — تم تحديث القائمة.`;
  if (invalid === 0) return { portal_state: 'valid', text: accepted };
  return {
    portal_state: 'valid',
    text: `تم اعتماد ${valid} فاتورة على البوابة (Valid ✓)${RLM}، والبوابة رفضت ${invalid} (Invalid)${RLM} — راجع سبب الرفض في كورفالين.`,
  };
}

/** Their run is over, so the owner gets a notice, too. */
export async function showInvalidReceipts(count: number): Promise<void> {
  const text = `البوابة رفضت ${counted(count, RECEIPTS)} بعد المراجعة (Invalid)${RLM}. السبب جنب كل إيصال في كورفالين: صلّحه واضغط «حاول تاني».`;
  const { phase = 'idle' } = await getRun();
  if (phase === 'idle') await setRun({ text });
  await notifyOnce('qv-receipts-invalid', 'إيصالات اترفضت من البوابة', text);
}

const DOCUMENTS_LIST = new RegExp(`^${PORTAL_DOCS_URL.replaceAll('.', '\\.')}(?!\\w)`);

async function refreshList(tabId: number, settled: readonly Settled[]): Promise<void> {
  const { url = '' } = await platform.tabs.get(tabId);
  if (!DOCUMENTS_LIST.test(url)) return;
  await platform.tabs.update(tabId, { url });
  await pause(RUN_NAV_DELAY_MS);
  await markRows(tabId, settled);
}
