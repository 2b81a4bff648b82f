import type { CheckedPayload } from '../../documents/catalog/code-payload';
import { docField, type PortalResult } from '../../portal/calls/answers';
import { otherVersion, PORTAL_PATHS } from '../../portal/calls/paths';
import { portalFetch } from '../../portal/calls/portal-call';
import { fieldsOf, listOf } from '../../shared/records';
import { asText } from '../../shared/text';

type CodeSubmitResult = { ok: true } | { ok: false; error: string; status: number };

/** Asks the authority for one code: a new one, or the use of one that others published. */
export async function submitPortalItemCode(
  tabId: number,
  payload: CheckedPayload,
  reuse: boolean,
): Promise<CodeSubmitResult> {
  const { ok: _, comment, ...item } = payload;
  const { status = 0, body } = reuse
    ? await fetchEitherVersion(tabId, 'PUT', PORTAL_PATHS.codeUsage, {
        items: [comment ? { ...item, comment } : item],
      })
    : await fetchEitherVersion(tabId, 'POST', PORTAL_PATHS.codeCreate, { items: [item] });
  const fields = fieldsOf(body);
  if (status < 200 || status > 299) {
    const said = docField(fieldsOf(fields.error), ['message']);
    return { ok: false, error: said || `HTTP_${status}`, status };
  }
  // The portal also refuses inside an answer that is a success.
  const [refused] = listOf(fields.failedItems);
  if (refused === undefined || listOf(fields.passedItems).length) return { ok: true };
  const reasons = listOf(fieldsOf(refused).errors).map(asText).filter(Boolean);
  return { ok: false, error: reasons.join(' · ') || 'PORTAL_CODE_REJECTED', status };
}

/** Asks once more under the interface's other number when the portal doesn't know the path. */
export async function fetchEitherVersion(
  tabId: number,
  method: 'GET' | 'POST' | 'PUT',
  path: string,
  body?: unknown,
): Promise<PortalResult> {
  const answer = await portalFetch(tabId, method, path, body);
  return answer.status === 404 ? portalFetch(tabId, method, otherVersion(path), body) : answer;
}
