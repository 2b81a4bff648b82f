import { vi } from 'vitest';

interface Answer {
  status?: number;
  /** Sent as JSON; a text goes out as it is. */
  body?: unknown;
}

/** Plays the account server to `fetch`, for unit tests; the last test's server is replaced. */
export function fakeAccountServer() {
  const server = {
    requests: [] as { endpoint: string; token: string; body: Record<string, unknown> }[],
    /** Gives the next answers; a test may replace it, wait in it or throw a lost connection. */
    answer: async (_endpoint: string): Promise<Answer> => ({ body: { ok: true } }),
  };
  vi.stubGlobal('fetch', async (url: string, request: RequestInit) => {
    const endpoint = url.slice(url.lastIndexOf('/') + 1);
    const token = new Headers(request.headers).get('Authorization')?.replace('Bearer ', '') ?? '';
    const { body: sent } = request;
    const fields = sent instanceof FormData ? Object.fromEntries(sent) : JSON.parse(String(sent ?? '{}'));
    server.requests.push({ endpoint, token, body: fields });
    const { status = 200, body } = await server.answer(endpoint);
    return new Response(typeof body === 'string' ? body : JSON.stringify(body), { status });
  });
  return server;
}
