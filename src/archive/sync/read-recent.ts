import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import type { MonthWindow } from '../month-windows';
import { normalizeDocument } from '../normalize/document';
import type { SyncProgress } from './options';
import { PAGE_SIZE } from './pages';
import { politeFetch } from './polite';
import { readList } from './read-list';
import { report, type SyncRun } from './run';

const MOST_PAGES = 15;

/** The latest documents of these months, for a portal whose search answers nothing. */
export async function readRecent(run: SyncRun, windows: readonly MonthWindow[]): Promise<LedgerDocument[]> {
  const { docs } = await readList(run, {
    mostPages: Math.min(run.pace.maxPages, MOST_PAGES),
    isCut: true,
    documentOf: (row) => normalizeDocument(row, run.taxRin),
    ask(place, { page }) {
      const detail = `سحب الفواتير الأخيرة · صفحة ${page}`;
      const progress: SyncProgress = { step: 2, phase: 'fetching', percent: 50, detail };
      report(run, progress);
      return politeFetch(run, portalPath(PORTAL_PATHS.recent, { pageSize: PAGE_SIZE, ...place }), progress);
    },
  });
  return docs.filter(({ dateIssued }) => {
    const day = dateIssued.slice(0, 10);
    return !day || windows.some(({ fromDate, toDate }) => day >= fromDate && day <= toDate);
  });
}
