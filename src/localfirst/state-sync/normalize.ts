/*
 * Turns a raw value into the form its collection keeps, or into null when it doesn't fit. The
 * collection's kind picks a rule, which builds a new object from checked fields; a failed check
 * throws `InvalidValue`, and `normalize` turns that into null. `join` runs both sides through here
 * before it compares them, and runs a merged submission through once more, so a rule has to accept
 * its own output.
 */
import { type Fields, isFields, listOf } from '../../shared/records';
import { cleanFields, flag, InvalidValue, MS_MAX, optionalText, text, time, whole, wholeOr } from './checks';
import { type Kind, kindOf, rank } from './collections';
import { byUtf8 } from './order';

const RE_PORTAL = /^[A-Za-z0-9_-]{4,200}$/;
/**
 * One to four numbers with dots between: '1' and '1.0.12' pass, '1.' and '1.2.3.4.5' don't.
 */
const RE_VER = /^\d{1,4}(?:\.\d{1,6}){0,3}$/;
const RE_ITEM = /^[A-Za-z0-9_-]{1,64}$/;
const RE_CLAIM = /^[0-9a-f]{32}$/;
const RE_PROBLEM = /^[A-Z_]{1,40}$/;
const RE_CODE = /^[A-Za-z0-9_.:-]+$/;
const RE_HIST = /^[A-Z_]+$/;

const UUIDS_MAX = 5;

/** The value as every device keeps it; null when it is none for the collection. */
export function normalize(collection: string, value: unknown): Fields | null {
  const kind = kindOf(collection);
  if (!kind || !isFields(value)) return null;
  try {
    return RULES[kind](value, collection);
  } catch (failure) {
    // Anything but a failed check is an error in the program and goes on to the caller.
    if (failure instanceof InvalidValue) return null;
    throw failure;
  }
}

const RULES: Readonly<Record<Kind, (value: Fields, collection: string) => Fields>> = {
  submitted,
  maxts: ({ ts }) => ({ ts: whole(ts, 0, MS_MAX) }),
  version(value, collection) {
    const at = time(value.at);
    // Other collections of this kind keep the version and the time; all further fields are
    // dropped.
    if (collection !== 'queue' && collection !== 'decisions') return { ver: text(value.ver, 40, RE_VER), at };
    const attempt = wholeOr(1, value.attempt, 1, 1_000_000);
    const own =
      collection === 'queue'
        ? { status: text(value.status, 40) }
        : {
            doc_key: text(value.doc_key, 200),
            content_hash: text(value.content_hash, 128),
            decision: text(value.decision, 40),
          };
    // The checked fields are spread after the cleaned copy so that they win over the raw ones. A
    // missing attempt becomes 1 and a missing time 0.
    return { ...cleanFields(value), ...own, attempt, at };
  },
  lww: (value) => ({ ...cleanFields(value), at: time(value.at) }),
  maxcursor: ({ cursor, cursor_page, at }) => ({
    cursor: text(cursor, 200),
    cursor_page: wholeOr(0, cursor_page, 0, 100_000_000),
    at: time(at),
  }),
  // A missing `last_uuid` becomes an empty text, but a missing `at` stays out altogether and does
  // not become 0. Hex digits are lowered so that one uuid has one spelling.
  chain: ({ device_serial, next_number, last_uuid, at }) => ({
    device_serial: text(device_serial, 120),
    next_number: whole(next_number, 1, 1_000_000_000),
    last_uuid: last_uuid ? text(last_uuid, 128, /^[0-9a-f]+$/i).toLowerCase() : '',
    ...optionalTime('at', at),
  }),
  skip: ({ code, at }) => ({ code: text(code, 40, RE_CODE), at: whole(at, 0, MS_MAX) }),
  sticky: (value) => ({ at: whole(value.at, 0, MS_MAX), ...optionalText(value, 'reason', 200) }),
  hist: (value) => ({ at: whole(value.at, 0, MS_MAX), ...optionalText(value, 'problem', 40, RE_HIST) }),
  upload: ({ at, name, count }) => ({
    at: whole(at, 0, MS_MAX),
    name: text(name, 120),
    count: wholeOr(0, count, 0, 100_000_000),
  }),
  // `tries_left` is kept even at 0, whereas a `cleared_at` of 0 means the same as none and is left
  // out.
  halt(value) {
    const { tries_left, cleared_at } = value;
    return {
      at: whole(value.at, 0, MS_MAX),
      code: text(value.code, 40, RE_CODE),
      ...optionalText(value, 'reason', 200),
      ...(tries_left !== undefined && tries_left !== null && { tries_left: whole(tries_left, 0, 100) }),
      ...(flag(value.pin_forgotten) && { pin_forgotten: true }),
      ...(time(cleared_at) > 0 && { cleared_at }),
    };
  },
  or({ seen }) {
    // There is no stored form for "not seen": such a value is invalid.
    if (!flag(seen)) throw new InvalidValue();
    return { seen: true };
  },
  register(value, collection) {
    const kept = registerOf(value, collection);
    if (Object.keys(kept).length === 0) throw new InvalidValue();
    return kept;
  },
};

function registerOf(value: Fields, collection: string): Fields {
  if (collection === 'mode') return { mode: text(value.mode, 40, /^(?:review|auto)$/) };
  if (collection === 'q_filter') return { filter: text(value.filter, 40) };
  if (collection === 'receipt_settings') return cleanFields(value);
  const texts = ['view', 'tab', 'codesFilter', 'codesQ'].map((name) => optionalText(value, name, 80));
  // `Object.assign` skips the `false` that stands here without a sample. If no field is left, the
  // result is empty and the register rule refuses it.
  return Object.assign({}, ...texts, flag(value.sample) && { sample: true });
}

function submitted(value: Fields): Fields {
  const state = text(value.state, 40);
  // Looks at own names only, so that an inherited one such as 'toString' does not pass as a state.
  if (!Object.hasOwn(rank, state)) throw new InvalidValue();
  const own = value.uuid === undefined || value.uuid === null ? [] : [value.uuid];
  const all = [...own, ...listOf(value.uuids)].map((uuid) => text(uuid, 200, RE_PORTAL));
  // Sorted before the cut, so the same set leaves the same five in whatever order it came. With
  // `uuid` 'bbbb' and `uuids` ['aaaa', 'bbbb'], the list is ['aaaa', 'bbbb'], `uuid` becomes
  // 'aaaa' and `dup` is set, as more than one is left.
  const uuids = [...new Set(all)].toSorted(byUtf8).slice(0, UUIDS_MAX);
  return {
    state,
    gen: wholeOr(0, value.gen, 0, 1_000_000),
    at: time(value.at),
    ...(uuids.length > 0 && { uuid: uuids[0], uuids }),
    ...optionalText(value, 'longId', 200, RE_PORTAL),
    ...optionalText(value, 'submission', 200, RE_PORTAL),
    ...optionalText(value, 'ver', 200, RE_VER),
    ...optionalText(value, 'item_id', 200, RE_ITEM),
    ...optionalText(value, 'claim_token', 200, RE_CLAIM),
    ...optionalText(value, 'problem', 200, RE_PROBLEM),
    ...(flag(value.reported) && { reported: true }),
    ...((flag(value.dup) || uuids.length > 1) && { dup: true }),
  };
}

function optionalTime(name: string, value: unknown): Fields {
  return value === undefined || value === null ? {} : { [name]: whole(value, 0, MS_MAX) };
}
