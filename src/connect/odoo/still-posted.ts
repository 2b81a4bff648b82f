import { fieldsOf } from '../../shared/records';
import type { OdooCall } from './rpc';

const AT_ONCE = 500;

/** Which of these invoices Odoo has neither cancelled nor made drafts of again. */
export async function stillPosted(call: OdooCall, ids: readonly number[]): Promise<ReadonlySet<unknown>> {
  const posted = new Set<unknown>();
  for (let start = 0; start < ids.length; start += AT_ONCE) {
    const asked = ['id', 'in', ids.slice(start, start + AT_ONCE)];
    const domain = [asked, ['state', '=', 'posted']];
    const answer = await call('account.move', 'search_read', [domain], { fields: ['id'] });
    if (!Array.isArray(answer)) throw new Error('BAD_RESPONSE');
    for (const move of answer) posted.add(fieldsOf(move).id);
  }
  return posted;
}
