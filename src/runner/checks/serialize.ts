import { type Fields, isFields } from '../../shared/records';

/**
 * A document in the form that the portal signs: names and values one after another, each in quotes, the
 * names in capitals. It must be in `canonicalOrder`.
 */
export function etaSerialize(document: Fields): string {
  const { signatures: _, ...signed } = document;
  return members(signed);
}

function members(object: Fields): string {
  return Object.entries(object)
    .map(([name, value]) => {
      const title = `"${name.toUpperCase()}"`;
      if (!Array.isArray(value)) return title + valueForm(value);
      return title + value.map((element) => title + valueForm(element)).join('');
    })
    .join('');
}

function valueForm(value: unknown): string {
  if (isFields(value)) return members(value);
  // A text keeps its escapes, as the portal writes them.
  return typeof value === 'string' ? JSON.stringify(value) : `"${value ?? ''}"`;
}

/**
 * A copy with the members of every object in ascending order of their names. The portal keeps a document
 * so, whatever order it was sent in: signed in another, its signature would not fit.
 */
export function canonicalOrder<T>(value: T): T {
  if (Array.isArray(value)) return value.map(canonicalOrder) as T;
  if (!isFields(value)) return value;
  // A member without a value is not sent, so it is not signed either.
  const names = Object.keys(value).filter((name) => value[name] !== undefined);
  names.sort((a, b) => (a < b ? -1 : 1));
  return Object.fromEntries(names.map((name) => [name, canonicalOrder(value[name])])) as T;
}
