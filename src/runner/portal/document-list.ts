import { type ListPage, type ListPlace, pageOf, pagesAfter, placeAfter } from '../../archive/sync/pages';
import { type PortalResult, portalDocInfo } from '../../portal/calls/answers';
import { guardPortal } from '../../portal/calls/guard-portal';
import { portalFetch } from '../../portal/calls/portal-call';
import { pause } from '../../shared/pause';
import { stopRun } from '../../submissions/stop';
import { touchLock } from '../cycle/lock';

/** Documents as a list of the portal shows them. */
export type Documents = readonly unknown[];

export const FIRST_PAGE: ListPlace = { pageNo: 1 };

/** A list that never ends is a fault of the portal. */
const MOST_PAGES = 1000;
const BETWEEN_PAGES_MS = 300;
/** What is waited each time that the portal is asked too much: together more than the minute in which it counts. */
const PATIENCE_MS = [2000, 5000, 10_000, 20_000, 25_000];

/**
 * Reads a list of documents to its end, from a first page that is known already. One that may lack any stops
 * the run: what is overlooked would be entered a second time.
 */
export async function readToEnd(
  ask: (place: ListPlace) => Promise<PortalResult>,
  first: PortalResult,
): Promise<Documents> {
  const documents = new Map<unknown, unknown>();
  let answer = first;
  for (let page = 1; page <= MOST_PAGES; page++) {
    const found = listPage(answer);
    const before = documents.size;
    for (const one of found.rows) documents.set(portalDocInfo(one).uuid || one, one);
    if (page >= pagesAfter(found, page)) return [...documents.values()];
    // An empty page, or the same one again.
    if (documents.size === before) break;
    await touchLock();
    await pause(BETWEEN_PAGES_MS);
    answer = await ask(placeAfter(found, page));
  }
  throw stopRun('error', 'PORTAL_ERROR');
}

export function listPage(answer: PortalResult): ListPage {
  const page = pageOf(guardPortal(answer), ['result']);
  if (!page) throw stopRun('blocked', 'PORTAL_CHANGED');
  return page;
}

export async function patientFetch(tabId: number, path: string): Promise<PortalResult> {
  let answer = await portalFetch(tabId, 'GET', path);
  for (const wait of PATIENCE_MS) {
    if (answer.status !== 429) break;
    await pause(wait);
    answer = await portalFetch(tabId, 'GET', path);
  }
  return answer;
}
