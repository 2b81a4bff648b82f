/*
 * Turns a path into a GET request for a gateway built over the given documents' routes, and
 * reduces the answer to a status and a body. The gateway and the bearer header share one login,
 * made once per portal.
 */
import type { PortalResult } from '../../src/portal/calls/answers';
import type { ArchivedDocuments } from '../world/tax-portal/gateway/archived-documents';
import { TaxGateway } from '../world/tax-portal/gateway/gateway';
import { newLogin } from '../world/tax-portal/login';

/** Calls of a portal that has these documents, without a tab. */
export function portalOf(past: ArchivedDocuments): (path: string) => Promise<PortalResult> {
  const login = newLogin();
  const gateway = new TaxGateway(() => login, past.routes);
  const headers = { authorization: `Bearer ${login.token}` };
  const empty = { host: '', bytes: Buffer.alloc(0), text: '', json: null, at: 0 };
  return async (path) => {
    // The base only makes a relative path parseable; its host goes no further.
    const { pathname, searchParams } = new URL(path, 'https://portal.example');
    const query = Object.fromEntries(searchParams);
    const answer = await gateway.answer({ ...empty, method: 'GET', path: pathname, query, headers });
    return { status: answer.status ?? 200, body: answer.body };
  };
}
