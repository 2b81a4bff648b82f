import { isRecent } from '../../shared/recent';
import { type Fields, fieldsOf, numberOf, textOf } from '../../shared/records';

/**
 * What the gate knows of a digest. `in_flight`: its request may be with the signing application.
 * `unknown`: its request got no answer. `signed`: never signed again; `cms` while it is among the newest.
 */
export interface DigestEntry {
  state: 'in_flight' | 'signed' | 'unknown';
  at: number;
  cms?: string;
}

/** Entries by digest, 64 lower-case hexadecimal characters. */
export type DigestTable = Record<string, DigestEntry>;

export const KEY_DIGESTS = 'quorvalen_digests';
/** An older mark belongs to a request whose end nobody recorded. */
export const IN_FLIGHT_TTL_MS = 2 * 60_000;
const DIGEST_CMS_KEEP = 500;
const DIGEST_MAX_AGE_MS = 90 * 24 * 60 * 60_000;

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_DIGESTS]: DigestTable;
  }
}

/** The stored table without entries that are too old, and with the newest signatures only. */
export function pruneDigests(stored: unknown, now: number): DigestTable {
  const table: DigestTable = {};
  for (const [digest, value] of Object.entries(fieldsOf(stored))) {
    const entry = readEntry(fieldsOf(value));
    if (entry && now - entry.at <= DIGEST_MAX_AGE_MS) table[digest] = entry;
  }
  const withSignature = Object.values(table).filter((entry) => entry.cms);
  withSignature.sort((a, b) => b.at - a.at);
  for (const entry of withSignature.slice(DIGEST_CMS_KEEP)) delete entry.cms;
  return table;
}

function readEntry({ state, at, cms }: Fields): DigestEntry | null {
  if (numberOf(at) === null) return null;
  const entry = { at: at as number };
  if (state === 'signed') return { ...entry, state, ...(textOf(cms) && { cms: textOf(cms) }) };
  // A state that this version doesn't know is no leave to sign.
  return { ...entry, state: state === 'in_flight' ? state : 'unknown' };
}

/** Whether the mark's request may still be under way. */
export function isInFlight(entry: DigestEntry, now: number): boolean {
  return entry.state === 'in_flight' && isRecent(entry.at, IN_FLIGHT_TTL_MS, now);
}
