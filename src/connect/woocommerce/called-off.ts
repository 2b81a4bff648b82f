import type { Failure } from '../../shared/messages';
import { pullOrdersPage, type WooConfig } from './orders';

const AT_ONCE = 100;
/** A shop may have states of its own for orders that are on their way, so all others stand. */
const CALLED_OFF = 'cancelled,failed,trash';

/** Which of these orders came to nothing since: they leave the list of those that are read. */
export async function calledOffAmong(
  config: WooConfig,
  ids: readonly number[],
): Promise<{ ok: true; calledOff: ReadonlySet<unknown> } | Failure> {
  const calledOff = new Set<unknown>();
  for (let start = 0; start < ids.length; start += AT_ONCE) {
    const include = ids.slice(start, start + AT_ONCE).join();
    const answer = await pullOrdersPage(
      { ...config, status: CALLED_OFF },
      { perPage: AT_ONCE, query: { include, _fields: 'id' } },
    );
    if (!answer.ok) return answer;
    for (const { id } of answer.rows) calledOff.add(id);
  }
  return { ok: true, calledOff };
}
