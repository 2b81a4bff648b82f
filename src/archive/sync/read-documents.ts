import { otherVersion, portalPath } from '../../portal/calls/paths';
import type { MonthWindow } from '../month-windows';
import { normalizeDocument } from '../normalize/document';
import { sellerNameIn } from '../normalize/parties';
import { extractSchemaKeys } from '../normalize/schema-keys';
import { type DayRange, MIDNIGHT } from './day-range';
import type { SyncProgress } from './options';
import { PAGE_SIZE } from './pages';
import { politeFetch } from './polite';
import { type ReadList, readList } from './read-list';
import { countOutcome, report, type SyncRun } from './run';

export interface DocumentSearch {
  direction: 'Sent' | 'Received';
  /** The newest documents are meant without it, as far as `mostPages` go. */
  days?: DayRange;
  /** Which of their dates lie in these days; that of issue without it. */
  by?: 'issueDate' | 'submissionDate';
  mostPages: number;
  /** Whose first day documents without a date get. */
  window?: MonthWindow;
  progress: (page: number, pages: number) => SyncProgress;
}

/** The documents of some days that the owner sent or received. */
export function readDocuments(run: SyncRun, search: DocumentSearch): Promise<ReadList> {
  const { direction, days, by = 'issueDate', mostPages, window, progress } = search;
  const { searchStatuses, sampleSearchKeys } = run.diagnostics;
  let { path, time } = run.searchForm;
  return readList(run, {
    mostPages,
    isCut: !days,
    async ask(place, { page, pages, held }) {
      const now = progress(page, pages);
      report(run, { ...now, fetchedCount: run.counts.fetchedCount + held });
      const ask = () => {
        const range = days && { [`${by}From`]: days.from + time, [`${by}To`]: days.to + time };
        return politeFetch(
          run,
          portalPath(path, { ...range, direction, pageSize: PAGE_SIZE, ...place }),
          now,
        );
      };
      let answer = await ask();
      if (page === 1 && answer?.status === 400) {
        time = time ? '' : MIDNIGHT;
        answer = await ask();
      }
      if (page === 1 && answer?.status === 404) {
        path = otherVersion(path);
        answer = await ask();
      }
      if (answer) countOutcome(searchStatuses, answer);
      // The next list is asked for as this one was understood.
      if (answer?.status === 200) run.searchForm = { path, time };
      return answer;
    },
    documentOf(row) {
      if (!sampleSearchKeys.length) sampleSearchKeys.push(...extractSchemaKeys(row));
      run.companyName ||= sellerNameIn(row, run.taxRin);
      return normalizeDocument(row, run.taxRin, direction, window);
    },
  });
}
