import { type ListPage, type ListPlace, PAGE_SIZE, pageOf } from '../../archive/sync/pages';
import { type PortalResult, portalDocInfo } from '../../portal/calls/answers';
import { guardPortal } from '../../portal/calls/guard-portal';
import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import { fieldsOf } from '../../shared/records';
import { rightTime } from '../../shared/right-time';
import { parseTime } from '../../shared/server-time';
import { spellingsOf } from '../../shared/typed-figure';
import { type Documents, FIRST_PAGE, listPage, patientFetch, readToEnd } from './document-list';

/** So late the portal's lists may be at the worst. */
export const LIST_LAG_MS = 2 * 60 * 60_000;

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
  const searched = await searchedBy(page.rows, askFor);
  if (searched) {
    const since = newestOf(await lastPageAfter(page, ask));
    const mayBeListed = searched === 'parts' ? digitFilter(askFor) : async () => true;
    const find = async (number: string) => {
      const found: unknown[] = [];
      for (const spelling of spellingsOf(number))
        if (await mayBeListed(spelling))
          found.push(...(await readToEnd((place) => ask(place, spelling), await askFor(spelling))));
      return found;
    };
    return { since, find };
  }
  const all = await readToEnd(ask, first);
  return { since: newestOf(all.slice(-page.rows.length)), find: async () => all };
}

/**
 * Hardly any company has numbers in Arabic digits. So each of these is looked for once, and what has one that no
 * listed number has is asked for no more.
 */
function digitFilter(askFor: (part: string) => Promise<PortalResult>) {
  const known = new Map<string, boolean>();
  return async (number: string): Promise<boolean> => {
    const digit = /[٠-٩]/.exec(number)?.[0];
    if (digit && !known.has(digit)) known.set(digit, listPage(await askFor(digit)).rows.length > 0);
    return !digit || known.get(digit) === true;
  };
}

/** When the portal took in the newest document of its list; 0 where it doesn't tell. */
export async function newestListed(tabId: number): Promise<number> {
  const { rows } = listPage(await patientFetch(tabId, portalPath(PORTAL_PATHS.recent, FIRST_PAGE)));
  const newest = newestOf(rows);
  return Number.isFinite(newest) ? newest : 0;
}

/** Whether a list with this newest document has what the portal took in until a time of this device's clock. */
export function isListedUntil(newest: number, time: number): boolean {
  // The portal tells the right time, and this device's clock may be wrong.
  return newest > time + rightTime() - Date.now();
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

/** By what a listed number comes back, and nothing that doesn't hold it: a part of it, all of it, or nothing. */
async function searchedBy(
  listed: Documents,
  askFor: (number: string) => Promise<PortalResult>,
): Promise<'parts' | 'numbers' | undefined> {
  const numbers = numbersOf(listed);
  const [longest = ''] = numbers.toSorted((a, b) => b.length - a.length);
  const kinds = { parts: longest.slice(1), numbers: longest } as const;
  for (const kind of ['parts', 'numbers'] as const) {
    const holds = (number: string) => number.toLowerCase().includes(kinds[kind].toLowerCase());
    // These would come back from a portal that gives its whole list, too.
    if (numbers.every(holds)) continue;
    const found = numbersOf(pageOf(guardPortal(await askFor(kinds[kind])), ['result'])?.rows ?? []);
    if (found.includes(longest) && found.every(holds)) return kind;
  }
  return undefined;
}

const numbersOf = (documents: Documents) => documents.map((one) => portalDocInfo(one).internalId);
