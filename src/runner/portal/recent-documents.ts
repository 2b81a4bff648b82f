import { type ListPage, type ListPlace, PAGE_SIZE, pageOf } from '../../archive/sync/pages';
import { type PortalResult, portalDocInfo } from '../../portal/calls/answers';
import { guardPortal } from '../../portal/calls/guard-portal';
import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import { fieldsOf } from '../../shared/records';
import { parseTime } from '../../shared/server-time';
import { type Documents, FIRST_PAGE, listPage, patientFetch, readToEnd } from './document-list';

/** The portal's list of the newest documents, as a run reads it. */
interface RecentDocuments {
  /** By their number, or by a part of it. */
  find(number: string): Promise<Documents>;
  /** Whatever the portal took in after this time is in the list; infinite where the portal doesn't tell. */
  since: number;
}

/** Where the portal can't find documents by their number, its whole list is read, once. */
export async function openRecent(tabId: number): Promise<RecentDocuments> {
  const ask = (place: ListPlace, InternalId?: string) =>
    patientFetch(tabId, portalPath(PORTAL_PATHS.recent, { InternalId, pageSize: PAGE_SIZE, ...place }));
  const askFor = async (number: string) => ask(FIRST_PAGE, number);

  const first = await ask(FIRST_PAGE);
  const page = listPage(first);
  if (await findsNumbers(page.rows, askFor))
    return {
      since: newestOf(await lastPageAfter(page, ask)),
      find: async (number) => readToEnd((place) => ask(place, number), await askFor(number)),
    };
  const all = await readToEnd(ask, first);
  return { since: newestOf(all.slice(-page.rows.length)), find: async () => all };
}

/** When the portal took in the newest document of its list; 0 where it doesn't tell. */
export async function newestListed(tabId: number): Promise<number> {
  const { rows } = listPage(await patientFetch(tabId, portalPath(PORTAL_PATHS.recent, FIRST_PAGE)));
  const newest = newestOf(rows);
  return Number.isFinite(newest) ? newest : 0;
}

/** Nothing where the portal doesn't count its pages. */
async function lastPageAfter(
  { rows, totalPages, token }: ListPage,
  ask: (place: ListPlace) => Promise<PortalResult>,
): Promise<Documents> {
  if (!totalPages || token) return [];
  return totalPages > 1 ? (pageOf(await ask({ pageNo: totalPages }), ['result'])?.rows ?? []) : rows;
}

/** When the portal took in the newest of a list's last documents. */
function newestOf(documents: Documents): number {
  const times = documents.map((one) => parseTime(fieldsOf(one).dateTimeReceived));
  return times.length > 0 && times.every(Number.isFinite) ? Math.max(...times) : Number.POSITIVE_INFINITY;
}

/** Whether a listed number comes back when it is asked for, and nothing that doesn't hold it. */
async function findsNumbers(
  listed: Documents,
  askFor: (number: string) => Promise<PortalResult>,
): Promise<boolean> {
  const numbers = numbersOf(listed);
  const [longest = ''] = numbers.toSorted((a, b) => b.length - a.length);
  // It alone would come back from a portal that gives its whole list, too.
  if (numbers.every((number) => number === longest)) return false;
  const found = numbersOf(pageOf(guardPortal(await askFor(longest)), ['result'])?.rows ?? []);
  const holds = (number: string) => number.toLowerCase().includes(longest.toLowerCase());
  return found.includes(longest) && found.every(holds);
}

const numbersOf = (documents: Documents) => documents.map((one) => portalDocInfo(one).internalId);
