import type { PortalResult } from '../../portal/calls/answers';
import { cut } from '../../shared/text';

const ANSWER_MAX = 3000;

export const NUMBER_TAKEN = 'NUMBER_TAKEN: رقم الفاتورة مستخدم في فاتورة تانية.';

/** Why an invoice was refused, as its queue keeps it: a code and what the portal said. */
export function refusalText(code: 'PORTAL_VALIDATION' | 'PORTAL_REFUSED', answer: PortalResult): string {
  return `${code}: ${cut(JSON.stringify(answer.body ?? answer.text ?? ''), ANSWER_MAX)}`;
}
