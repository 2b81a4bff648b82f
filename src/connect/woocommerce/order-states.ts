import { asText } from '../../shared/text';
import type { Fetch } from '../pull/ask-outside';
import { pullOrdersPage, type WooConfig } from './orders';

/** As many as a shop gives in one answer. */
const AT_ONCE = 100;

/** In which state some orders are by now; empty for one that is gone. What the shop doesn't tell is left out. */
export async function orderStates(
  config: WooConfig,
  ids: readonly number[],
  fetchFn?: Fetch,
): Promise<ReadonlyMap<number, string>> {
  const states = new Map<number, string>();
  for (let start = 0; start < ids.length; start += AT_ONCE) {
    let open = ids.slice(start, start + AT_ONCE);
    while (open.length > 0) {
      const query = { include: open.join(), _fields: 'id,status' };
      const answer = await pullOrdersPage(config, { perPage: AT_ONCE, query, fetch: fetchFn });
      if (!answer.ok) return states;
      const found = answer.rows.filter(({ id }) => open.includes(Number(id)));
      for (const { id, status } of found) states.set(Number(id), asText(status));
      // A security plugin may take the question away: then the shop lists any orders, and says nothing of the others.
      if (found.length < answer.rows.length) break;
      // It may also give fewer at once. Gone is only what an answer of its own lacks.
      if (found.length === 0) for (const id of open) states.set(id, '');
      open = found.length === 0 ? [] : open.filter((id) => !states.has(id));
    }
  }
  return states;
}
