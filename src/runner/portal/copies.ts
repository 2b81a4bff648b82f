import { docField, type PortalDocInfo, portalDocInfo, portalList } from '../../portal/calls/answers';
import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import { portalFetch } from '../../portal/calls/portal-call';
import { type Fields, fieldsOf } from '../../shared/records';
import { digitsOf } from '../../shared/typed-figure';
import { stopRun } from '../../submissions/stop';
import type { Submission } from '../../submissions/submitted';
import { guardPortal } from './guard-portal';

const DRAFTS_PAGE_SIZE = 100;
const DRAFTS_MAX_PAGES = 10;

/** A logged-in tab of the portal, and whose login it is. */
export interface PortalLogin {
  tabId: number;
  /** The company's tax number; empty when the login doesn't tell. */
  taxRin: string;
}

/** The company's own documents with this number, as far as the portal's list has them yet. */
export async function readCopies(login: PortalLogin, internalId: string): Promise<PortalDocInfo[]> {
  const listed = await readList(login, portalPath(PORTAL_PATHS.recent, { InternalId: internalId }));
  return listed
    .filter((document) => isIssuedBy(fieldsOf(document), login.taxRin))
    .map(portalDocInfo)
    .filter((copy) => copy.internalId === internalId);
}

export function liveCopy(copies: readonly PortalDocInfo[]): PortalDocInfo | undefined {
  return copies.find((copy) => !isDeadPortalDoc(copy));
}

/**
 * The portal's copy of a document that was, or may have been, submitted: the one with its uuid, else a live
 * one. Only while the uuid is not known may it be a dead one, and never that of an attempt before.
 */
export async function findInRecent(
  login: PortalLogin,
  { internalId, record: { uuid, deadCopies = [] } }: Submission,
): Promise<PortalDocInfo | undefined> {
  const copies = (await readCopies(login, internalId)).filter((copy) => !deadCopies.includes(copy.uuid));
  if (!uuid) return liveCopy(copies) ?? copies[0];
  return copies.find((copy) => copy.uuid === uuid) ?? liveCopy(copies);
}

/** The portal disregards such a copy: its invoice may be entered again. */
export function isDeadPortalDoc({ status }: PortalDocInfo): boolean {
  return ['invalid', 'rejected'].includes(status.toLowerCase());
}

/** The portal's drafts, as far as they are read. */
export async function readDrafts(login: PortalLogin): Promise<PortalDocInfo[]> {
  const drafts: PortalDocInfo[] = [];
  for (let page = 1; page <= DRAFTS_MAX_PAGES; page++) {
    const path = portalPath(PORTAL_PATHS.drafts, { Ps: DRAFTS_PAGE_SIZE, Pn: page });
    const listed = await readList(login, path);
    drafts.push(...listed.map(portalDocInfo));
    if (listed.length < DRAFTS_PAGE_SIZE) break;
  }
  return drafts;
}

async function readList({ tabId }: PortalLogin, path: string): Promise<readonly unknown[]> {
  const list = portalList(guardPortal(await portalFetch(tabId, 'GET', path)));
  if (!list) throw stopRun('blocked', 'PORTAL_CHANGED');
  return list;
}

/** The list also holds what suppliers sent, and a supplier may number as we do. */
function isIssuedBy(document: Fields, taxRin: string): boolean {
  if (docField(document, ['direction']).toLowerCase() === 'received') return false;
  const names = ['issuerId', 'issuerTaxId', 'issuerRin', 'issuerRegistrationNumber'];
  const issuer = digitsOf(docField(document, names));
  return !issuer || !taxRin || issuer === taxRin;
}
