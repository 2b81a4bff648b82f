import { STATUS_SCHEMA_VERSION } from '../../../archive/archive-records';
import { KEY_ARCHIVE_SYNC_PROGRESS } from '../../../archive/records';
import { errorText, send } from '../../../shared/view/send';
import { announce } from '../../../shared/view/status-line';
import { shiftYmFrom } from '../../../tax-engine/periods';
import { rangeOf } from '../../period/periods';
import { changeWorkspace, openCompanyOfLogin, reloadBooks, workspace } from '../workspace';

export const thisMonth = () => shiftYmFrom(new Date(), 0);

/** The months of the period on show that can have documents already. */
export function syncedMonths(): { from: string; to: string } {
  const { books, periods } = workspace;
  if (!books || !periods) return { from: thisMonth(), to: thisMonth() };
  const { fromYm, toYm } = rangeOf(periods.period, books.outline);
  const isAhead = toYm > thisMonth();
  return { from: fromYm, to: isAhead ? thisMonth() : toYm };
}

/** Reads the portal's documents of some months; the worker tells in its progress how far it is. */
export async function startPortalSync(from: string, to: string, hydrateAll = false): Promise<void> {
  document.getElementById('acc-sync-popover')?.hidePopover();
  const { common } = workspace;
  const months = from === to ? from : `${from} ← ${to}`;
  const begun = {
    ...({ running: true, step: 1, phase: 'session', percent: 6, updatedAt: Date.now() } as const),
    detail: `الخطوة 1/4: التحقق من جلسة البوابة وبدء سحب النطاق (${months})…`,
  };
  changeWorkspace({ common: { ...common, [KEY_ARCHIVE_SYNC_PROGRESS]: begun } });
  const taxRin = workspace.books?.company.rin ?? '';
  const answer = await send('portal-archive-sync', { taxRin, fromDate: from, toDate: to, hydrateAll });
  if (workspace.common[KEY_ARCHIVE_SYNC_PROGRESS] === begun) {
    // The worker has said nothing of it: it never began.
    changeWorkspace({ common });
    if (!answer?.ok) announce(errorText(answer), 'bad');
  }
  // What the portal has just kept closed needs no second look, which would hide what this one said.
  if (answer?.ok && 'closedReceiptsCount' in answer && answer.closedReceiptsCount) hasCompleted = true;
  if (answer?.ok && 'taxRin' in answer) await openCompanyOfLogin(answer.taxRin, taxRin);
}

/** Reads status and kind of all the portal's documents anew. */
export async function repairStatuses(): Promise<void> {
  const taxRin = workspace.books?.company.rin ?? '';
  const answer = await send('portal-archive-sync', { repairStatuses: true, autoSilent: false, taxRin });
  if (answer?.ok) await reloadBooks();
}

let hasRepaired = false;
let hasCompleted = false;

/** What an older version may have read wrongly of the portal's documents; empty where it was nothing. */
export function misreadBefore(): 'statuses' | 'returns' | '' {
  const { outline, statusSchemaVersion } = workspace.books!;
  if (outline.ofPortal > 0 && statusSchemaVersion < 2) return 'statuses';
  return outline.hasReceipts && statusSchemaVersion < STATUS_SCHEMA_VERSION ? 'returns' : '';
}

/** Once in a page's life, and unseen: what was misread is read anew, or missing details of documents are fetched. */
export async function completeArchive(): Promise<void> {
  const { books, common } = workspace;
  if (!books || common[KEY_ARCHIVE_SYNC_PROGRESS]?.running) return;
  const request = { autoSilent: true, taxRin: books.company.rin };
  if (misreadBefore() && !hasRepaired) {
    hasRepaired = true;
    const answer = await send('portal-archive-sync', { ...request, repairStatuses: true });
    if (answer?.ok) await reloadBooks();
  } else if (books.outline.lacksDetails && !hasCompleted) {
    hasCompleted = true;
    const answer = await send('portal-archive-sync', { ...request, hydrateOnly: true });
    if (answer?.ok && 'hydratedCount' in answer && answer.hydratedCount) await reloadBooks();
  }
}
