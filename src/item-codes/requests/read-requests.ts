import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import { portalFetch } from '../../portal/calls/portal-call';
import { fieldsOf, listOf } from '../../shared/records';
import { totalPages } from '../read-portal-codes';

const PAGE_SIZE = 50;
const MAX_PAGES = 4;

/** The portal's list of the taxpayer's requests, as it comes. Never fails: a failure ends the list. */
export async function fetchPortalCodeRequests(tabId: number): Promise<unknown[]> {
  const list: unknown[] = [];
  for (let page = 1; page <= MAX_PAGES; page++) {
    const path = portalPath(PORTAL_PATHS.myRequests, { Ps: PAGE_SIZE, Pn: page });
    const { status, body } = await portalFetch(tabId, 'GET', path);
    if (status !== 200 || !body) break;
    list.push(...listOf(fieldsOf(body).result));
    if (page >= totalPages(body)) break;
  }
  return list;
}
