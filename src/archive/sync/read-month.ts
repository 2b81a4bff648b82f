import { otherVersion, PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import type { MonthWindow } from '../month-windows';
import { normalizeDocument } from '../normalize/document';
import { extractSchemaKeys } from '../normalize/schema-keys';
import type { SyncProgress } from './options';
import { PAGE_SIZE } from './pages';
import { politeFetch } from './polite';
import { type ReadList, readList } from './read-list';
import { countOutcome, report, type SyncRun } from './run';

/** The documents of a window that the owner sent or received. */
export function readMonth(
  run: SyncRun,
  window: MonthWindow,
  mostPages: number,
  direction: 'Sent' | 'Received',
  progress: (page: number, pages: number) => SyncProgress,
): Promise<ReadList> {
  const { searchStatuses, sampleSearchKeys } = run.diagnostics;
  let path: string = PORTAL_PATHS.documentSearch;
  let [from, to] = [window.fromDate, window.toDate];
  return readList(run, {
    mostPages,
    async ask(place, { page, pages, held }) {
      const now = progress(page, pages);
      report(run, { ...now, fetchedCount: run.counts.fetchedCount + held });
      const ask = () => {
        const range = { issueDateFrom: from, issueDateTo: to, direction, pageSize: PAGE_SIZE };
        return politeFetch(run, portalPath(path, { ...range, ...place }), now);
      };
      let answer = await ask();
      if (page === 1 && answer?.status === 400) {
        [from, to] = [window.fromIso, window.toIso];
        answer = await ask();
      }
      if (page === 1 && answer?.status === 404) {
        path = otherVersion(path);
        answer = await ask();
      }
      if (answer) countOutcome(searchStatuses, answer);
      return answer;
    },
    documentOf(row) {
      if (!sampleSearchKeys.length) sampleSearchKeys.push(...extractSchemaKeys(row));
      return normalizeDocument(row, run.taxRin, direction, window);
    },
  });
}
