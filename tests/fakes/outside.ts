import type { System } from '../world/system';

/** A `fetch` that takes requests to stand-ins without a network; `others` gets those to any other host. */
export function fetchFrom(systems: readonly System[], others?: System): typeof fetch {
  return async (address, { method = 'GET', headers: given, body } = {}) => {
    const { host, pathname, searchParams } = new URL(String(address));
    // A form is written out as a browser does, and names its boundary in the headers.
    const form = body instanceof FormData ? new Response(body) : null;
    const bytes = form ? Buffer.from(await form.arrayBuffer()) : Buffer.from(String(body ?? ''));
    const text = bytes.toString();
    const system = systems.find(({ hosts }) => hosts.includes(host)) ?? others;
    const answer = await system?.answer({
      host,
      method,
      path: pathname,
      query: Object.fromEntries(searchParams),
      headers: Object.fromEntries([...new Headers(given), ...(form?.headers ?? [])]),
      bytes,
      text,
      json: text && !form ? JSON.parse(text) : null,
      at: Date.now(),
    });
    const status = answer ? (answer.status ?? 200) : 404;
    const told = answer?.body ?? null;
    const sent = typeof told === 'string' ? told : JSON.stringify(told);
    const headers = { Date: new Date().toUTCString() };
    return new Response(status === 204 ? null : sent, { status, headers });
  };
}
