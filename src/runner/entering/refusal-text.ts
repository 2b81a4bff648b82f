import type { PortalResult } from '../../portal/calls/answers';
import { cut } from '../../shared/text';

const ANSWER_MAX = 3000;

/** Why an invoice was refused, as its queue keeps it: a code and what the portal said. */
export function refusalText(code: 'PORTAL_VALIDATION' | 'PORTAL_REFUSED', answer: PortalResult): string {
  return `${code}: ${cut(JSON.stringify(answer.body ?? answer.text ?? ''), ANSWER_MAX)}`;
}
