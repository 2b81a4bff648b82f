import type { PortalResult } from '../../portal/calls/answers';
import { fieldsOf, listOf, numberOf } from '../../shared/records';
import { textIn } from '../normalize/lookup';

export const PAGE_SIZE = 100;

/** One page of a list, as the portal answered. */
export interface ListPage {
  rows: readonly unknown[];
  totalPages: number | null;
  /** How many rows all pages hold; null when the portal doesn't say. */
  totalRows: number | null;
  token: string;
}

/** What a request says of the page that it wants. */
export type ListPlace = { pageNo: number } | { continuationToken: string };

/** Null when the portal did not answer with a page. */
export function pageOf(answer: PortalResult, names: readonly string[]): ListPage | null {
  // The portal's "no content" is an empty list.
  if (answer.status === 204) return { rows: [], totalPages: null, totalRows: null, token: '' };
  if (answer.status !== 200 || !answer.body) return null;
  const body = fieldsOf(answer.body);
  // An answer of another shape than known is a failure: it must not pass for an empty month.
  if (!names.some((name) => name in body)) return null;
  const metadata = fieldsOf(body.metadata);
  const figure = (value: unknown) => numberOf(Number(value ?? Number.NaN));
  const [pages, count] = [figure(metadata.totalPages), figure(metadata.totalCount)];
  const totalPages = pages !== null && pages >= 1 ? pages : null;
  const rows = names.map((name) => listOf(body[name])).find((list) => list.length > 0) ?? [];
  // A count that doesn't fit the pages is one of something else.
  const isCount =
    count !== null && count <= (totalPages ?? 0) * PAGE_SIZE && count > ((totalPages ?? 0) - 1) * rows.length;
  return {
    rows,
    totalPages,
    totalRows: isCount ? count : null,
    token: textIn(metadata.continuationToken),
  };
}

const NO_MORE = 'EndofResultSet';

/**
 * How many pages a list has, as far as this page of it tells. The portal may give shorter ones than it is
 * asked for: without its word only an empty one is the last.
 */
export function pagesAfter({ rows, totalPages, token }: ListPage, page: number): number {
  const isLast = rows.length === 0 || token === NO_MORE;
  if (token && !isLast) return page + 1;
  return totalPages ?? (isLast ? page : page + 1);
}

/** A portal that gives a token wants it back in place of the next page's number. */
export function placeAfter({ token }: ListPage, page: number): ListPlace {
  return token && token !== NO_MORE ? { continuationToken: token } : { pageNo: page + 1 };
}
