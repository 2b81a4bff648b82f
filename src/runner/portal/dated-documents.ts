import { MIDNIGHT } from '../../archive/sync/day-range';
import { type ListPlace, PAGE_SIZE } from '../../archive/sync/pages';
import type { PortalResult } from '../../portal/calls/answers';
import { otherVersion, PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import { parseTime } from '../../shared/server-time';
import { type Documents, FIRST_PAGE, patientFetch, readToEnd } from './document-list';

const DAY_MS = 24 * 60 * 60_000;
/** On either side of a date: the portal searches 30 days at once at the most. */
const DAYS_AROUND = 14;

/** The list of the newest documents has just answered, so that a 403 says nothing of the login. */
const isClosed = ({ status }: PortalResult) => status === 403 || status === 404;

/**
 * Finds documents that the company issued within two weeks of a date, however old; each day is read once, and none
 * whose documents another list has: all that came in after `listedSince`. Where the portal has no such search, or
 * keeps it closed to the account, there are none. Throws the run's stop where it answers nothing for these days.
 */
export function openSearch(tabId: number): (issuedAt: unknown, listedSince: number) => Promise<Documents> {
  const found: unknown[] = [];
  const read = new Set<number>();
  const failed = new Map<number, unknown>();
  let path: string = PORTAL_PATHS.documentSearch;
  let time = '';
  let isThere = true;

  async function search(first: number, last: number): Promise<Documents> {
    const dateOf = (day: number) => new Date(day * DAY_MS).toISOString().slice(0, 10) + time;
    const ask = (place: ListPlace) => {
      // The last day may count up to its beginning.
      const range = { issueDateFrom: dateOf(first), issueDateTo: dateOf(last + 1) };
      const query = { ...range, direction: 'Sent', pageSize: PAGE_SIZE, ...place };
      return patientFetch(tabId, portalPath(path, query));
    };
    let answer = await ask(FIRST_PAGE);
    if (isClosed(answer)) {
      path = otherVersion(path);
      answer = await ask(FIRST_PAGE);
    }
    if (answer.status === 400 && !time) {
      time = MIDNIGHT;
      answer = await ask(FIRST_PAGE);
    }
    isThere = !isClosed(answer);
    return isThere ? readToEnd(ask, answer) : [];
  }

  return async (issuedAt, listedSince) => {
    const day = Math.floor(parseTime(issuedAt) / DAY_MS);
    const days = Array.from({ length: 2 * DAYS_AROUND + 1 }, (_, index) => day - DAYS_AROUND + index);
    // Nothing comes in before its date of issue; a day more makes up for clocks.
    const unread = days.filter((one) => !read.has(one) && (one - 1) * DAY_MS < listedSince);
    if (isThere && unread.length > 0 && !Number.isNaN(day)) {
      if (failed.has(day)) throw failed.get(day);
      try {
        found.push(...(await search(unread[0]!, unread.at(-1)!)));
      } catch (failure) {
        failed.set(day, failure);
        // Other days may be asked for in either form again.
        time = '';
        throw failure;
      }
      for (const one of unread) read.add(one);
    }
    return found;
  };
}
