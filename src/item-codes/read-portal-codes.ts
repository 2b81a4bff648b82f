import { docField, extractDocs, firstArray, type PortalResult } from '../portal/calls/answers';
import { PORTAL_PATHS, portalPath } from '../portal/calls/paths';
import { portalFetch } from '../portal/calls/portal-call';
import { fieldsOf } from '../shared/records';
import { eachCodeOnce, normalizePortalCode, type PortalCode } from './portal-code';

const PAGE_SIZE = 100;
const MAX_PAGES = 5;

/** A list of the portal, or why it could not be read: "UNREACHABLE", "LOGIN_LOST", "SHAPE" or the HTTP status. */
type Read<List> = ({ ok: true } & List) | { ok: false; reason: string };

/** The codes that the taxpayer has on the portal; where he may not list them, his approved requests. */
export async function readPortalCodes(tabId: number): Promise<Read<{ codes: PortalCode[] }>> {
  const own = await readCodePages(tabId, PORTAL_PATHS.myCodes, {
    CodeTypeID: await egsTypeId(tabId),
    Active: 'true',
  });
  let read = own;
  if (!own.ok && own.reason !== 'UNREACHABLE') {
    const approved = await readCodePages(tabId, PORTAL_PATHS.myRequests, { Status: 'Approved' });
    if (approved.ok) read = approved;
  }
  return read.ok ? { ok: true, codes: eachCodeOnce(read.list.map(normalizePortalCode)) } : read;
}

/** The portal's own number for the taxpayers' codes; without it codes of every type come. */
async function egsTypeId(tabId: number): Promise<string | undefined> {
  const { status, body } = await portalFetch(tabId, 'GET', PORTAL_PATHS.codeTypes);
  if (status !== 200) return undefined;
  const types = (firstArray(body, ['result', 'items', 'data']) ?? []).map(fieldsOf);
  const egs = types.find((type) => type.codeTypeNamePrimaryLang === 'EGS' && docField(type, ['codeTypeID']));
  return egs && docField(egs, ['codeTypeID']);
}

async function readCodePages(
  tabId: number,
  path: string,
  query: Record<string, string | undefined>,
): Promise<Read<{ list: unknown[] }>> {
  const list: unknown[] = [];
  for (let page = 1; page <= MAX_PAGES; page++) {
    const answer = await portalFetch(tabId, 'GET', portalPath(path, { ...query, Ps: PAGE_SIZE, Pn: page }));
    if (answer.status === 204) break;
    if (answer.status !== 200) return { ok: false, reason: failureOf(answer) };
    const entries = extractDocs(answer.body);
    if (!entries) return { ok: false, reason: 'SHAPE' };
    list.push(...entries);
    if (entries.length < PAGE_SIZE || page === totalPages(answer.body)) break;
  }
  return { ok: true, list };
}

function failureOf({ status, execFailed, network }: PortalResult): string {
  if (execFailed || network) return 'UNREACHABLE';
  return status ? `HTTP_${status}` : 'LOGIN_LOST';
}

/** How many pages the portal says that a list has; 0 when it doesn't say. */
export function totalPages(body: unknown): number {
  return Number(fieldsOf(fieldsOf(body).metadata).totalPages) || 0;
}
