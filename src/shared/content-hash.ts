/*
 * Writes a value as one canonical text and hashes that with SHA-256, so two records with the same
 * members in another order get the same hash.
 */
import { sha256Hex } from './bytes';
import { isFields } from './records';

/** Equal for contents that differ only in the order of their members. */
export function contentHashOf(content: unknown): Promise<string> {
  return textHashOf(canonical(content));
}

export async function textHashOf(text: string): Promise<string> {
  if (!globalThis.crypto?.subtle) throw new Error('SUBTLE_UNAVAILABLE');
  return sha256Hex(new TextEncoder().encode(text));
}

function canonical(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonical).join(',')}]`;
  if (!isFields(value))
    return JSON.stringify(['string', 'number', 'boolean'].includes(typeof value) ? value : null);
  // A member that is undefined counts as absent: {b: 1, a: undefined} reads {"b":1}. Lists are not
  // sorted, so their order does change the hash.
  const members = Object.entries(value)
    .filter(([, member]) => member !== undefined)
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([name, member]) => `${JSON.stringify(name)}:${canonical(member)}`);
  return `{${members.join(',')}}`;
}
