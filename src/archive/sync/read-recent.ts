import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import type { MonthWindow } from '../month-windows';
import { normalizeDocument } from '../normalize/document';
import { politeFetch, politePause } from './polite';
import { PAGE_SIZE, pageOf, pagesAfter } from './read-lists';
import { goesOn, report, type SyncRun } from './run';

const MOST_PAGES = 15;

/** The latest documents of the range, for a portal whose search answers nothing. */
export async function readRecent(run: SyncRun, windows: readonly MonthWindow[]): Promise<LedgerDocument[]> {
  const docs: LedgerDocument[] = [];
  const [from, to] = [windows.at(-1)!.fromDate, windows[0]!.toDate];
  const isInRange = ({ dateIssued }: LedgerDocument) => {
    const day = dateIssued.slice(0, 10);
    return !day || (day >= from && day <= to);
  };
  for (let page = 1; page <= Math.min(run.pace.maxPages, MOST_PAGES) && goesOn(run); page++) {
    const detail = `سحب الفواتير الأخيرة · صفحة ${page}`;
    const progress = { step: 2, phase: 'fetching', percent: 50, detail } as const;
    report(run, progress);
    const path = portalPath(PORTAL_PATHS.recent, { pageSize: PAGE_SIZE, pageNo: page });
    const answer = await politeFetch(run, path, progress);
    const found = answer && pageOf(answer);
    if (!found) break;
    run.counts.pagesFetched++;
    docs.push(...found.rows.map((row) => normalizeDocument(row, run.taxRin)).filter(isInRange));
    if (!found.rows.length || page >= pagesAfter(found, page)) break;
    await politePause(run, run.pace.page);
  }
  return docs;
}
