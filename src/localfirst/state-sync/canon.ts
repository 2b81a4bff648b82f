import { isFields } from '../../shared/records';
import { byUtf8 } from './order';

/**
 * The one text of a value: equal values have equal texts on every device. It is neither the signed form
 * of a tax document nor the text behind an invoice's content hash.
 */
export function canon(value: unknown): string {
  if (value === null || typeof value === 'boolean') return String(value);
  if (typeof value === 'number') {
    if (!Number.isFinite(value)) throw new Error('CANON_NUMBER');
    return String(value);
  }
  if (typeof value === 'string') return quoted(value);
  if (Array.isArray(value)) return `[${Array.from(value, canon).join(',')}]`;
  if (!isFields(value)) throw new Error('CANON_TYPE');
  const members = Object.entries(value)
    .filter(([, member]) => member !== undefined)
    .toSorted(([a], [b]) => byUtf8(a, b))
    .map(([name, member]) => `${quoted(name)}:${canon(member)}`);
  return `{${members.join(',')}}`;
}

function quoted(text: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are the ones to write out
  const escaped = text.replace(/["\\]/g, '\\$&').replace(/[\u0000-\u001f]/g, (character) => {
    return `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`;
  });
  return `"${escaped}"`;
}
