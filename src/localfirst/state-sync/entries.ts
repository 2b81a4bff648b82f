import { type Fields, fieldsOf, isFields } from '../../shared/records';
import { canon } from './canon';
import { kindOf } from './collections';
import { join } from './join';

/** An entry as devices exchange it: its value, and when it was last deleted (0 for never). */
export interface Entry {
  v: Fields | null;
  d: number;
}

export interface Change {
  op: 'insert' | 'put' | 'noop' | 'take-remote' | 'retry';
  /** The server takes the entry only while it holds this version. */
  baseVer: number;
  entry: Entry;
}

export function mergeEntry(
  collection: string,
  a: Entry | null | undefined,
  b: Entry | null | undefined,
): Entry {
  const [left, right] = [entryOf(a), entryOf(b)];
  const v = left.v && right.v ? join(collection, left.v, right.v) : (left.v ?? right.v);
  return { v, d: Math.max(left.d, right.d) };
}

/** A value written after the deletion brings the entry back. */
export function alive(entry: Entry | null | undefined): boolean {
  const { v, d } = entryOf(entry);
  return v !== null && (d === 0 || Number(v.at ?? v.ts ?? 0) > d);
}

/** The next step that brings this device's entry and the server's together. */
export function planChange(
  collection: string,
  local: { baseVer: number; entry: Entry },
  remote?: { ver: number; entry: Entry } | null,
): Change {
  if (!remote) return { op: 'insert', baseVer: 0, entry: local.entry };
  const baseVer = remote.ver;
  if (baseVer === local.baseVer) {
    const op = canon(local.entry) === canon(remote.entry) ? 'noop' : 'put';
    return { op, baseVer, entry: local.entry };
  }
  const kind = kindOf(collection);
  // These two are never merged: the device that comes second starts from what the first one wrote.
  if (kind === 'register' || kind === 'chain') return { op: 'take-remote', baseVer, entry: remote.entry };
  return { op: 'retry', baseVer, entry: mergeEntry(collection, local.entry, remote.entry) };
}

function entryOf(entry: unknown): Entry {
  const { v, d } = fieldsOf(entry);
  return { v: isFields(v) ? v : null, d: Number(d) || 0 };
}
