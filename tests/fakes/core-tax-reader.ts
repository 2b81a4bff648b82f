/*
 * Runs the reader's live collection against a `PortalData` and returns the raw collections.
 * `portalFetch` turns each call into a request for `data.answer` and its answer back into a
 * `Response`, so the reader goes through its usual request handling.
 */
import type { SapRawCollections } from '../../src/core-taxation/position/collections';
import { collectLiveFromSapTab, type LiveOptions } from '../../src/core-taxation/reader/collect-live';
import { PortalData } from '../world/core-taxation/portal-data';
import type { TaxAccount } from '../world/core-taxation/tax-account';

const APPLICATION = 'https://core-taxation.example';

/** Sends requests straight to the stand-in's data; `asked` holds their paths. */
export function portalFetch(data: PortalData, asked: string[] = []): typeof fetch {
  return async (address, { method = 'GET' } = {}) => {
    // A bare path gets the application's host; a full address keeps its own.
    const url = new URL(String(address), APPLICATION);
    asked.push(url.pathname);
    const nothing = { bytes: Buffer.alloc(0), text: '', json: null, headers: {}, at: 0 };
    const query = Object.fromEntries(url.searchParams);
    const request = { ...nothing, host: url.host, method, path: url.pathname, query };
    const { status = 200, headers, body } = await data.answer(request);
    // A missing body is sent as the text `null`, which still parses as JSON.
    const text = typeof body === 'string' ? body : JSON.stringify(body ?? null);
    return new Response(text, { status, headers });
  };
}

/** What the reader collects of a taxpayer, without any pause. */
export async function collected(
  account: TaxAccount,
  options: LiveOptions = {},
  data = new PortalData(() => account),
): Promise<SapRawCollections> {
  const answer = await collectLiveFromSapTab({
    window: {},
    fetchFn: portalFetch(data),
    // The options are spread after these defaults, so a field of the same name there wins.
    sleepFn: async () => undefined,
    ...options,
  });
  if (!answer.ok) throw new Error(answer.error);
  return answer.raw;
}
