import { SAP_SAFETY_POLICY } from './policy';

/**
 * One GET with the page's own login. Rejects when no answer came in time, and with SAP_SESSION_EXPIRED
 * when the portal would rather have the owner log in.
 */
export async function getFromPortal(
  fetchFn: typeof fetch,
  address: string,
  headers?: Record<string, string>,
) {
  const response = await fetchFn(address, {
    method: 'GET',
    credentials: 'include',
    // A lost login leads to another host, where the page may not follow.
    redirect: 'manual',
    signal: AbortSignal.timeout(SAP_SAFETY_POLICY.requestTimeoutMs),
    ...(headers && { headers }),
  });
  if (response.type === 'opaqueredirect' || response.status === 401 || response.status === 403)
    throw new SessionExpired();
  return response;
}

/** As `getFromPortal`, for data: a login page in their place is a lost login, too. */
export async function getDataFromPortal(fetchFn: typeof fetch, address: string) {
  const response = await getFromPortal(fetchFn, address, { Accept: 'application/json' });
  const { status, headers, ok } = response;
  const body = await response.text();
  if (ok && /^\s*<(!doctype\s+html|html)/i.test(body)) throw new SessionExpired();
  return { status, ok, body, retryAfter: headers.get('Retry-After') };
}

export class SessionExpired extends Error {
  constructor() {
    super('SAP_SESSION_EXPIRED');
  }
}

/** The entity or list of an OData answer. Throws SAP_ANSWER_CUT_OFF for half of one. */
export function dataOf(body: string): unknown {
  let parsed: unknown;
  try {
    parsed = JSON.parse(body);
  } catch {
    throw new Error('SAP_ANSWER_CUT_OFF');
  }
  return (parsed as { d?: unknown } | null)?.d ?? parsed;
}
