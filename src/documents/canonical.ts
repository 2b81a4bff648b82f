import { isFields } from '../shared/records';

/** A string of a JSON text, or a number outside every string. */
const TOKENS = /"[^"\\]*(?:\\.[^"\\]*)*"|-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?/gs;

function serialize(value: unknown): string {
  if (Array.isArray(value)) return value.map(serialize).join('');
  if (!isFields(value)) return `"${value ?? ''}"`;
  return Object.entries(value)
    .filter(([, member]) => member !== null)
    .map(([name, member]) => serializeMember(`"${name.toUpperCase()}"`, member))
    .join('');
}

/** A list's name comes once for the list and once more before each element. */
function serializeMember(name: string, value: unknown): string {
  return Array.isArray(value)
    ? name + value.map((element) => name + serialize(element)).join('')
    : name + serialize(value);
}

/**
 * The flat text whose digest identifies a document to the tax authority. Numbers keep the characters
 * of the JSON text: 10.50 stays 10.50. The document's signatures are no part of it.
 */
export function etaCanonicalJson(jsonOrObject: unknown): string {
  const json = typeof jsonOrObject === 'string' ? jsonOrObject : JSON.stringify(jsonOrObject);
  const document: unknown = JSON.parse(
    json.replace(TOKENS, (token) => (token.startsWith('"') ? token : `"${token}"`)),
  );
  if (isFields(document)) delete document.signatures;
  return serialize(document);
}
