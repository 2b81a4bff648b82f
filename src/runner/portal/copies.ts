import { portalAnswer } from '../../archive/normalize/portal-answer';
import {
  docField,
  type PortalDocInfo,
  type PortalResult,
  portalDocInfo,
  portalList,
} from '../../portal/calls/answers';
import { guardPortal } from '../../portal/calls/guard-portal';
import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import { portalFetch } from '../../portal/calls/portal-call';
import type { ClaimedInvoice } from '../../queue/invoice-queue';
import { type Fields, fieldsOf } from '../../shared/records';
import { parseTime } from '../../shared/server-time';
import { digitsOf, isSameNumber } from '../../shared/typed-figure';
import type { Likeness } from '../../submissions/records';
import { RunStop, stopRun } from '../../submissions/stop';
import { deadAttempts, type Submission } from '../../submissions/submitted';
import { openSearch } from './dated-documents';
import type { Documents } from './document-list';
import { areDifferent, isTelling, likenessOf, sellOthers } from './likeness';
import { openRecent } from './recent-documents';

const DRAFTS_PAGE_SIZE = 100;
const DRAFTS_MAX_PAGES = 10;

/** A logged-in tab of the portal, and whose login it is. */
export interface PortalLogin {
  tabId: number;
  /** The company's tax number; empty when the login doesn't tell. */
  taxRin: string;
}

export interface PortalCopy extends PortalDocInfo {
  likeness: Likeness;
}

/** Finds all that the portal lists of the company's own documents with a number, dated around some times. */
export type FindListed = (internalId: string, ...issuedAt: unknown[]) => Promise<PortalCopy[]>;

/** For one run: what it has read for an invoice it doesn't read again for the next. */
export function openLists({ tabId, taxRin }: PortalLogin): FindListed {
  const findIssuedAround = openSearch(tabId);
  let recent: ReturnType<typeof openRecent> | undefined;
  return async (internalId, ...issuedAt) => {
    recent ??= openRecent(tabId);
    const { find, since } = await recent;
    const listed = [...(await find(internalId))];
    for (const time of issuedAt) listed.push(...(await findIssuedAround(time, since)));
    const copies = copiesIn(listed, internalId, taxRin);
    return [...new Map(copies.map((copy) => [copy.uuid || copy, copy])).values()];
  };
}

/** What the portal lists under an invoice's number, as far as its list has it yet. */
export interface FoundCopies {
  /** Of the invoice itself, without those of attempts that are known to be dead. */
  copies: readonly PortalDocInfo[];
  /** Another document has the number. */
  isTaken: boolean;
}

export async function findCopies(
  login: PortalLogin & { findListed: FindListed },
  { internal_id, document, toldBy }: Pick<ClaimedInvoice, 'internal_id' | 'document' | 'toldBy'>,
): Promise<FoundCopies> {
  const dead = await deadAttempts(internal_id);
  const found = await login
    .findListed(internal_id, document.dateTimeIssued)
    .catch(withoutSearch(() => login.findListed(internal_id)));
  const listed = found.filter(({ uuid }) => !dead.includes(uuid));
  const like = await alike(login, listed, likenessOf(document));
  const copies = toldBy ? await withoutOthers(login, like, document, toldBy) : like;
  // One that its buyer refused leaves its number to the next.
  const others = listed.filter((copy) => !copies.includes(copy) && copy.status.toLowerCase() !== 'rejected');
  return { copies, isTaken: liveCopy(others) !== undefined };
}

/** The company's own documents with this number. */
function copiesIn(listed: Documents, internalId: string, taxRin: string): PortalCopy[] {
  return listed
    .filter((document) => isSameNumber(portalDocInfo(document).internalId, internalId))
    .filter((document) => isIssuedBy(fieldsOf(document), taxRin))
    .map((document) => ({ ...portalDocInfo(document), likeness: likenessOf(document) }));
}

/** Those that may be the document in question; a list that says too little is made up for by the copy's own page. */
async function alike(
  { tabId }: PortalLogin,
  copies: readonly PortalCopy[],
  wanted: Likeness | undefined,
): Promise<PortalCopy[]> {
  const found: PortalCopy[] = [];
  for (const copy of copies) {
    let { likeness } = copy;
    if (wanted && copy.uuid && !isTelling(likeness)) {
      const path = portalPath(PORTAL_PATHS.documentDetails, { uuid: copy.uuid });
      const answer = await portalFetch(tabId, 'GET', path);
      if (answer.status !== 404) likeness = likenessOf(guardPortal(answer).body);
    }
    if (!wanted || !areDifferent(likeness, wanted)) found.push(copy);
  }
  return found;
}

/**
 * Two devices propose the same number, or read it from a sheet each, and a buyer may take the same twice. An invoice that
 * was written on one of them keeps the time at which that was, which the portal's lists may round, and no list tells what
 * is sold: the document itself does.
 */
async function withoutOthers(
  { tabId }: PortalLogin,
  copies: readonly PortalCopy[],
  document: Fields,
  toldBy: NonNullable<ClaimedInvoice['toldBy']>,
): Promise<PortalCopy[]> {
  const time = parseTime(document.dateTimeIssued);
  const isAtOnce = (issuedAt: unknown) => !(Math.abs(parseTime(issuedAt) - time) >= 1000);
  const found: PortalCopy[] = [];
  for (const copy of copies) {
    if (copy.uuid && !(toldBy === 'time' && isAtOnce(copy.likeness.issuedAt))) {
      const path = portalPath(PORTAL_PATHS.documentRaw, { uuid: copy.uuid });
      const answer = await portalFetch(tabId, 'GET', path);
      const whole = answer.status === 404 ? {} : portalAnswer(guardPortal(answer).body).embedded;
      const isOwn = toldBy === 'time' ? isAtOnce(whole.dateTimeIssued) : !sellOthers(whole, document);
      if (!isOwn) continue;
    }
    found.push(copy);
  }
  return found;
}

export function liveCopy<Copy extends PortalDocInfo>(copies: readonly Copy[]): Copy | undefined {
  return copies.find((copy) => !isDeadPortalDoc(copy));
}

/** The portal's copy of a document that was, or may have been, submitted, as far as one page of its list has it. */
export async function findInRecent(
  login: PortalLogin,
  submission: Submission,
): Promise<PortalCopy | undefined> {
  const { internalId } = submission;
  const path = portalPath(PORTAL_PATHS.recent, { InternalId: internalId });
  const answer = await portalFetch(login.tabId, 'GET', path);
  return copyOf(login, submission, copiesIn(listIn(answer), internalId, login.taxRin));
}

/** The same from all that a run can find. */
export function findEverywhere(
  login: PortalLogin & { findListed: FindListed },
  submission: Submission,
  issuedAt: unknown,
): Promise<PortalCopy | undefined> {
  return login
    .findListed(submission.internalId, issuedAt)
    .then((listed) => copyOf(login, submission, listed))
    .catch(withoutSearch(() => findInRecent(login, submission)));
}

/**
 * The search by date only adds to the list of the newest documents: where it alone fails, the list has to do.
 * In an outage the list fails, too.
 */
function withoutSearch<Found>(askList: () => Promise<Found>): (failure: unknown) => Promise<Found> {
  return (failure) => {
    if (failure instanceof RunStop) return askList();
    throw failure;
  };
}

/**
 * The one with its uuid. While that is not known it is a live one that is like it, else a dead one, but never
 * that of an attempt before.
 */
async function copyOf(
  login: PortalLogin,
  { record: { uuid, deadCopies = [], likeness } }: Submission,
  listed: readonly PortalCopy[],
): Promise<PortalCopy | undefined> {
  if (uuid) return listed.find((copy) => copy.uuid === uuid);
  const open = listed.filter((copy) => !deadCopies.includes(copy.uuid));
  const copies = await alike(login, open, likeness);
  return liveCopy(copies) ?? copies[0];
}

/** The portal disregards such a copy: its invoice may be entered again. One that its buyer refused was valid. */
export function isDeadPortalDoc({ status }: PortalDocInfo): boolean {
  return status.toLowerCase() === 'invalid';
}

/** The portal's drafts, as far as they are read. */
export async function readDrafts(login: PortalLogin): Promise<PortalDocInfo[]> {
  const drafts: PortalDocInfo[] = [];
  for (let page = 1; page <= DRAFTS_MAX_PAGES; page++) {
    const path = portalPath(PORTAL_PATHS.drafts, { Ps: DRAFTS_PAGE_SIZE, Pn: page });
    const answer = await portalFetch(login.tabId, 'GET', path);
    // The account may not see them: the list of documents has just shown that it is logged in.
    if (answer.status === 403) break;
    const listed = listIn(answer);
    drafts.push(...listed.map(portalDocInfo));
    if (listed.length < DRAFTS_PAGE_SIZE) break;
  }
  return drafts;
}

function listIn(answer: PortalResult): readonly unknown[] {
  const list = portalList(guardPortal(answer));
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
