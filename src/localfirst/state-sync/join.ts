/*
 * Merges two values of one collection entry into one that does not depend on their order. Both
 * sides are normalized first, then the rule for the collection's kind either picks one side whole
 * or combines them field by field. Picking rests on orders that compare chosen fields, or time and
 * then canonical text, so that two devices settle a tie alike. `mergeEntry` comes here when both
 * entries have a value.
 */
import { type Fields, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { canon } from './canon';
import { DECISION_RANK, type Kind, kindOf, QUEUE_STATUS_RANK, rank } from './collections';
import { normalize } from './normalize';
import { byCodeUnits, byTuple, byUtf8, cmpCursor, greater, maxVer } from './order';

/**
 * The one value of two that devices wrote without knowing of each other: the same whichever comes first,
 * and however often they meet.
 */
export function join(collection: string, a: unknown, b: unknown): Fields {
  const kind = kindOf(collection);
  if (!kind) throw new Error('UNKNOWN_COLLECTION');
  // A register or chain can't be merged from two values; `planChange` takes the server's entry for
  // these before it would get here.
  if (kind === 'register') throw new Error('REGISTER_IS_CAS');
  if (kind === 'chain') throw new Error('CHAIN_IS_CAS');
  const [left, right] = [normalize(collection, a), normalize(collection, b)];
  if (!left || !right) throw new Error('INVALID_VALUE');
  return RULES[kind](left, right, collection);
}

type Rule = (a: Fields, b: Fields, collection: string) => Fields;

/**
 * Each rule gets normalized values and has to give the same result with `a` and `b` exchanged, or
 * devices would drift apart. The type demands a rule for every kind but the two refused above.
 */
const RULES: Readonly<Record<Exclude<Kind, 'register' | 'chain'>, Rule>> = {
  submitted,
  maxts: (a, b) => ({ ts: later(a.ts, b.ts) }),
  version(a, b, collection) {
    if (collection === 'queue')
      return greater(
        a,
        b,
        byProgress((value) => QUEUE_STATUS_RANK.get(value.status)),
      );
    if (collection === 'decisions')
      return greater(
        a,
        b,
        byProgress((value) => DECISION_RANK.get(value.decision)),
      );
    return { ver: maxVer(asText(a.ver), asText(b.ver)), at: later(a.at, b.at) };
  },
  skip(a, b) {
    // This code wins whatever its time: with it at 100 and another code at 200, the result is this
    // code at 200.
    const early = [a, b].find(({ code }) => code === 'BEFORE_INVOICE_START');
    const { code } = early ?? greater(a, b, by('at', 'code'));
    return { code, at: later(a.at, b.at) };
  },
  // The first report stays.
  sticky: (a, b) => smaller(a, b, by('at', 'reason')),
  hist: (a, b) => ({ at: later(a.at, b.at), ...member('problem', smallerText(a.problem, b.problem)) }),
  upload: (a, b) => greater(a, b, by('at', 'name', 'count')),
  halt(a, b) {
    const { at, code, reason } = smaller(a, b, by('at', 'code', 'reason'));
    // Zero tries left is a real value, so it is tested by type; `member` would drop it. A halt at
    // 100 without a count and one at 200 with 2 give the earlier halt with 2 tries left.
    const tries = [a, b].flatMap(({ tries_left }) => (typeof tries_left === 'number' ? [tries_left] : []));
    return {
      at,
      code,
      ...member('reason', reason),
      ...(tries.length > 0 && { tries_left: Math.min(...tries) }),
      ...member('pin_forgotten', a.pin_forgotten || b.pin_forgotten),
      ...member('cleared_at', later(a.cleared_at, b.cleared_at)),
    };
  },
  or: () => ({ seen: true }),
  lww: (a, b) => greater(a, b, byTimeThenText),
  maxcursor(a, b) {
    const difference = cmpCursor(asText(a.cursor), asText(b.cursor));
    // The side with the greater cursor is taken with its own page, since a page belongs to its
    // cursor. Pages are compared only where the cursors are equal.
    if (difference !== 0) return difference > 0 ? a : b;
    return { cursor: a.cursor, cursor_page: later(a.cursor_page, b.cursor_page), at: later(a.at, b.at) };
  },
};

/** Of one attempt on the portal all that either device knows; a later attempt replaces an earlier one whole. */
function submitted(a: Fields, b: Fields, collection: string): Fields {
  if (a.gen !== b.gen) return Number(a.gen) > Number(b.gen) ? a : b;
  const [verA, verB] = [asText(a.ver), asText(b.ver)];
  const joined = {
    gen: a.gen,
    at: later(a.at, b.at),
    state: greater(asText(a.state), asText(b.state), (left, right) => rank[left]! - rank[right]!),
    uuids: [...listOf(a.uuids), ...listOf(b.uuids)],
    longId: greaterText(a.longId, b.longId),
    submission: greaterText(a.submission, b.submission),
    item_id: greaterText(a.item_id, b.item_id),
    claim_token: greaterText(a.claim_token, b.claim_token),
    ver: verA && verB ? maxVer(verA, verB) : verA || verB,
    problem: smallerText(a.problem, b.problem),
    reported: a.reported || b.reported,
    dup: a.dup || b.dup,
  };
  // Normalizing again removes double uuids, sorts and cuts them, drops the empty texts and derives
  // `uuid` and `dup`. From ['aaaa'] and ['bbbb'] come both uuids, `uuid` 'aaaa' and `dup` true.
  return normalize(collection, joined)!;
}

type Order = (a: Fields, b: Fields) => number;

/** The entry that has come further; what is written in it settles a tie. */
function byProgress(rankOf: (value: Fields) => number | undefined): Order {
  // Attempt 2 in 'review' gives [2, 1], attempt 1 already 'valid' gives [1, 10]. A status or
  // decision without a rank counts as 0, below all known ones.
  const tuple = (value: Fields) => [Number(value.attempt), rankOf(value) ?? 0];
  return (a, b) => byTuple(tuple(a), tuple(b)) || byTimeThenText(a, b);
}

function byTimeThenText(a: Fields, b: Fields): number {
  return Number(a.at) - Number(b.at) || byUtf8(canon(a), canon(b));
}

function by(...names: string[]): Order {
  const tuple = (value: Fields) =>
    names.map((name) => (typeof value[name] === 'number' ? value[name] : asText(value[name])));
  return (a, b) => byTuple(tuple(a), tuple(b));
}

function smaller(a: Fields, b: Fields, order: Order): Fields {
  // A tie returns `a`, so the order has to cover every field the caller takes from the result;
  // otherwise the answer would depend on which side came first.
  return order(a, b) <= 0 ? a : b;
}

function later(a: unknown, b: unknown): number {
  return Math.max(Number(a ?? 0), Number(b ?? 0));
}

function greaterText(a: unknown, b: unknown): string {
  return greater(asText(a), asText(b), byCodeUnits);
}

/** The smaller of those that are not empty. */
function smallerText(a: unknown, b: unknown): string {
  return [asText(a), asText(b)].filter(Boolean).toSorted(byCodeUnits)[0] ?? '';
}

/** Nothing where there is no value. */
function member(name: string, value: unknown): Fields {
  return value ? { [name]: value } : {};
}
