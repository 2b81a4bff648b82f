import { type Fields, fieldsOf, numberOf } from '../../shared/records';
import { asText } from '../../shared/text';

/**
 * Odoo's invoices in the order of their last change. Many can change in one second, so the place that a
 * pull reached is that second and the last id read in it: "2026-12-02 10:00:00|57".
 */

export type Move = Fields;

export type MovesAsk =
  /** Wants the move of the earliest second at or after `from`; the earliest of all for null. */
  | { kind: 'find'; from: string | null }
  /** Wants at most `limit` moves from `sec` on and before `before`, by ascending id after `lastId`. */
  | { kind: 'page'; sec: string; before: string; lastId: number; limit: number };

export interface CollectOptions {
  read(ask: MovesAsk): Promise<unknown>;
  pageSize?: number;
  /** How many different seconds one call may go through. */
  maxSeconds?: number;
  cursor?: unknown;
}

export const PAGE = 50;
const MAX_SECONDS = 60;

export function odooSecond(written: unknown): string {
  return asText(written).trim().slice(0, 19);
}

function secondOf(move: unknown): string {
  return odooSecond(fieldsOf(move).write_date);
}

/** Empty for a text that doesn't begin with a date and a time. */
export function odooNextSecond(second: unknown): string {
  const [, date, time] = /^(\d{4}-\d{2}-\d{2})[ T](\d{2}:\d{2}:\d{2})/.exec(asText(second).trim()) ?? [];
  const moment = Date.parse(`${date}T${time}Z`);
  return Number.isNaN(moment) ? '' : new Date(moment + 1000).toISOString().slice(0, 19).replace('T', ' ');
}

function placeOf(cursor: unknown): { second: string; lastId: number } {
  const [second, id = ''] = asText(cursor).split('|');
  return { second: odooSecond(second), lastId: Math.max(0, Number.parseInt(id, 10) || 0) };
}

/** One page of moves from the cursor on, each exactly once over all calls. */
export async function odooCollect({
  read,
  pageSize = PAGE,
  maxSeconds = MAX_SECONDS,
  cursor,
}: CollectOptions): Promise<{ moves: Move[]; cursor: string | null; more: boolean }> {
  if (typeof read !== 'function') throw new Error('READ');
  let { second, lastId } = placeOf(cursor);
  if (!second) {
    second = secondOf(await read({ kind: 'find', from: null }));
    if (!second) return { moves: [], cursor: null, more: false };
  }
  const moves: Move[] = [];
  const end = (more: boolean) => ({ moves, cursor: `${second}|${lastId}`, more });
  for (let seconds = 1; ; seconds++) {
    const before = odooNextSecond(second);
    const limit = pageSize - moves.length;
    const page = await read({ kind: 'page', sec: second, before, lastId, limit });
    if (!Array.isArray(page)) throw new Error('BAD_RESPONSE');
    moves.push(...page.map(fieldsOf));
    lastId = Math.max(lastId, ...page.map((move) => numberOf(fieldsOf(move).id) ?? 0));
    if (page.length >= limit) return end(true);
    const next = secondOf(await read({ kind: 'find', from: before }));
    if (!next) return end(false);
    second = next;
    lastId = 0;
    if (seconds >= maxSeconds) return end(true);
  }
}
