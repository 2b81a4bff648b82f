import type { Failure } from '../../shared/messages';
import { fieldsOf, listOf, numberOf } from '../../shared/records';
import { failureText } from '../../shared/text';
import { type OdooConfig, odooCall, resolveUid, usesJson2 } from './rpc';

const AT_ONCE = 500;

/** Which of these invoices Odoo has neither cancelled nor made drafts of again; never rejects. */
export async function stillPosted(
  config: OdooConfig,
  ids: readonly number[],
): Promise<{ ok: true; posted: ReadonlySet<number> } | Failure> {
  const posted = new Set<number>();
  try {
    for (let start = 0; start < ids.length; start += AT_ONCE) {
      const uid = usesJson2(config) ? 0 : await resolveUid(config);
      const domain = [
        ['id', 'in', ids.slice(start, start + AT_ONCE)],
        ['state', '=', 'posted'],
      ];
      const answer = await odooCall(config, uid)('account.move', 'search_read', [domain], { fields: ['id'] });
      if (!Array.isArray(answer)) throw new Error('BAD_RESPONSE');
      for (const move of listOf(answer)) posted.add(numberOf(fieldsOf(move).id) ?? 0);
    }
    return { ok: true, posted };
  } catch (failure) {
    return { ok: false, error: failureText(failure) };
  }
}
