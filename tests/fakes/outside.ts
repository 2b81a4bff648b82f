import type { System } from '../world/system';

/** A `fetch` that takes requests to stand-ins without a network; `others` gets those to any other host. */
export function fetchFrom(systems: readonly System[], others?: System): typeof fetch {
  return async (address, { method = 'GET', headers, body } = {}) => {
    const { host, pathname, searchParams } = new URL(String(address));
    const text = String(body ?? '');
    const system = systems.find(({ hosts }) => hosts.includes(host)) ?? others;
    const answer = await system?.answer({
      host,
      method,
      path: pathname,
      query: Object.fromEntries(searchParams),
      headers: Object.fromEntries(new Headers(headers)),
      bytes: Buffer.from(text),
      text,
      json: text ? JSON.parse(text) : null,
      at: Date.now(),
    });
    const status = answer ? (answer.status ?? 200) : 404;
    return new Response(status === 204 ? null : JSON.stringify(answer?.body ?? null), { status });
  };
}
