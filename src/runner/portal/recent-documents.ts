import { type ListPlace, PAGE_SIZE, pageOf } from '../../archive/sync/pages';
import { type PortalResult, portalDocInfo } from '../../portal/calls/answers';
import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import { type Documents, FIRST_PAGE, listPage, patientFetch, readToEnd } from './document-list';
import { guardPortal } from './guard-portal';

/**
 * Finds documents by their number, or by a part of it, in the portal's list of the newest ones. Where the portal
 * can't find them so, its whole list is read, once.
 */
export async function openRecent(tabId: number): Promise<(number: string) => Promise<Documents>> {
  const ask = (place: ListPlace, InternalId?: string) =>
    patientFetch(tabId, portalPath(PORTAL_PATHS.recent, { InternalId, pageSize: PAGE_SIZE, ...place }));
  const askFor = async (number: string) => ask(FIRST_PAGE, number);

  const first = await ask(FIRST_PAGE);
  if (await findsNumbers(listPage(first).rows, askFor))
    return async (number) => readToEnd((place) => ask(place, number), await askFor(number));
  const all = await readToEnd(ask, first);
  return async () => all;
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
