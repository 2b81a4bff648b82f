import { sha256Hex } from '../shared/bytes';
import { isFields } from '../shared/records';

/** The same for the same content, in whichever order its members come. Stored with every queued invoice. */
export function contentHashOf(content: unknown): Promise<string> {
  return sha256Hex(new TextEncoder().encode(canonical(content)));
}

function canonical(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonical).join(',')}]`;
  if (!isFields(value)) return JSON.stringify(value ?? null);
  const names = Object.keys(value)
    .filter((name) => value[name] !== undefined)
    .toSorted((a, b) => (a < b ? -1 : 1));
  return `{${names.map((name) => `${JSON.stringify(name)}:${canonical(value[name])}`).join(',')}}`;
}
