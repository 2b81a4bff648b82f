import { fieldsOf, numberOf } from '../../shared/records';
import { type CollectOptions, type Move, type MovesAsk, odooSecond, PAGE } from '../pull/odoo-paging';

export type Condition = readonly [field: string, operator: string, value: unknown];

interface Search {
  domain: readonly Condition[];
  order: string;
  limit: number;
}

/**
 * Reads moves for `odooCollect`. Invoices mostly change in seconds of their own, and asking for each
 * second apart would take a hundred calls for fifty invoices. So one call reads on in the order of
 * change, and every second that it holds whole is answered from it.
 */
export function moveReader(
  filter: readonly Condition[],
  search: (asked: Search) => Promise<unknown>,
): CollectOptions['read'] {
  let ahead: { moves: readonly Move[]; from: string; complete: boolean } | null = null;

  const read = async (asked: Search): Promise<Move[]> => {
    const answer = await search(asked);
    if (!Array.isArray(answer)) throw new Error('BAD_RESPONSE');
    return answer.map(fieldsOf);
  };

  async function readAhead(from: string): Promise<void> {
    const domain = from ? [...filter, ['write_date', '>=', from] as const] : filter;
    const moves = await read({ domain, order: 'write_date asc, id asc', limit: PAGE });
    ahead = { moves, from, complete: moves.length < PAGE };
  }

  async function find(from: string): Promise<Move | null> {
    const held = () => ahead?.moves.find((move) => odooSecond(move.write_date) >= from) ?? null;
    if (!ahead || from < ahead.from || !(held() || ahead.complete)) await readAhead(from);
    return held();
  }

  async function page({ sec, before, lastId, limit }: MovesAsk & { kind: 'page' }): Promise<Move[]> {
    if (!ahead) await readAhead(sec);
    const newest = odooSecond(ahead?.moves.at(-1)?.write_date);
    if (ahead && sec >= ahead.from && (ahead.complete || newest > sec))
      return ahead.moves
        .filter((move) => odooSecond(move.write_date) === sec && idOf(move) > lastId)
        .sort((a, b) => idOf(a) - idOf(b))
        .slice(0, limit);
    const within = [
      ['write_date', '>=', sec],
      ['write_date', '<', before],
      ['id', '>', lastId],
    ] as const;
    return read({ domain: [...filter, ...within], order: 'id asc', limit });
  }

  return (ask) => (ask.kind === 'find' ? find(ask.from ?? '') : page(ask));
}

function idOf(move: Move): number {
  return numberOf(move.id) ?? 0;
}
