/*
 * Looks up codes that the tax portal publishes, either to confirm one brick or to list matches for
 * a query. Both entry points check their input first, then need a portal tab that is already
 * logged in, and pass the tab's refusal on unchanged when there is none. Answers go through
 * normalizePortalCode and come out as PublishedCode, so callers do not see the portal's own field
 * names.
 */
import { GPC_BRICK } from '../documents/catalog/code-payload';
import { ensureLoggedInPortal, type NoPortalTab } from '../logins/logged-in-tab';
import type { PortalResult } from '../portal/calls/answers';
import { PORTAL_PATHS, portalPath } from '../portal/calls/paths';
import type { Failure } from '../shared/messages';
import { fieldsOf, listOf } from '../shared/records';
import { normalizePortalCode } from './portal-code';
import { fetchEitherVersion } from './registration/submit-code';

/** A code that the portal publishes for everybody. */
export interface PublishedCode {
  codeType: 'EGS' | 'GS1';
  itemCode: string;
  name_en: string;
  name_ar: string;
  parentCode: string;
  active: boolean;
}

/**
 * ok tells whether the check could be made, verified whether the brick was found; a brick that is
 * not found is no failure.
 */
export type VerifyReply =
  | { ok: true; verified: true; brick: string; eta_name_en: string; eta_name_ar: string; active: boolean }
  | { ok: true; verified: false; brick: string }
  | NoPortalTab
  | Failure;

export type SearchReply =
  { ok: true; items: PublishedCode[] } | NoPortalTab | (Failure & { status?: number | undefined });

/** Whether the portal knows a brick of the product classification. Uses a tab that is logged in already. */
export async function verifyPortalGpcBrick(given: string): Promise<VerifyReply> {
  const brick = given.trim();
  // Checked before a tab is looked for, so a malformed brick causes no portal call.
  if (!GPC_BRICK.test(brick)) return { ok: false, error: 'GPC_BRICK_INVALID' };
  const tab = await ensureLoggedInPortal({ mayOpen: false });
  if (!tab.ok) return tab;
  const path = portalPath(PORTAL_PATHS.publishedCode, { type: 'GS1', code: brick });
  // The brick's own page is asked first. The list is searched only when that gives no match, be it
  // a failed status or an answer about another code.
  const found =
    brickIn(await fetchEitherVersion(tab.tabId, 'GET', path), brick) ??
    brickIn(await search(tab.tabId, 'GS1', brick, 5), brick);
  if (!found) return { ok: true, verified: false, brick };
  const { name_en, name_ar, active } = found;
  return { ok: true, verified: true, brick, eta_name_en: name_en, eta_name_ar: name_ar, active };
}

export async function searchPortalPublishedCodes(given: string, type: string): Promise<SearchReply> {
  const query = given.trim();
  if (!query) return { ok: false, error: 'QUERY_REQUIRED' };
  const tab = await ensureLoggedInPortal({ mayOpen: false });
  if (!tab.ok) return tab;
  // Any type other than EGS, an empty one included, searches GS1.
  const codeType = type.toUpperCase() === 'EGS' ? 'EGS' : 'GS1';
  const { status, body } = await search(tab.tabId, codeType, query, 20);
  // A 200 without a body is a failure too, while a body with an empty result list is a success
  // with no items. The status goes along for the caller to tell these apart.
  if (status !== 200 || !body) return { ok: false, error: 'PORTAL_SEARCH_FAILED', status };
  const items = listOf(fieldsOf(body).result).map((entry) => publishedCode(entry, codeType));
  return { ok: true, items };
}

function search(tabId: number, type: 'EGS' | 'GS1', query: string, size: number): Promise<PortalResult> {
  // The list is asked for active codes only; the lookup of a brick's own page sets no such
  // condition.
  const asked = { type, CodeLookupValue: query, OnlyActive: 'true', Ps: size, Pn: 1 };
  return fetchEitherVersion(tabId, 'GET', portalPath(PORTAL_PATHS.publishedCodes, asked));
}

function brickIn({ status, body }: PortalResult, brick: string): PublishedCode | undefined {
  const { result } = fieldsOf(body);
  if (status !== 200) return undefined;
  // The list answers with entries under result, the single page with the entry itself. Either way
  // the code must equal the brick exactly, because a list search can also return codes that merely
  // contain the query: "7582" finds 10007582.
  const entries = Array.isArray(result) ? result : [body];
  return entries.map((entry) => publishedCode(entry, 'GS1')).find(({ itemCode }) => itemCode === brick);
}

function publishedCode(entry: unknown, codeType: 'EGS' | 'GS1'): PublishedCode {
  const { code, name_en, name_ar, parent_code, active } = normalizePortalCode(entry);
  // A code counts as active unless the portal says false, so null becomes true. The type is the
  // one that was asked for, not the one named in the entry.
  return { codeType, itemCode: code, name_en, name_ar, parentCode: parent_code, active: active !== false };
}
