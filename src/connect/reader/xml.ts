/** A tag of an XML text, without its namespace prefix. */
export interface Tag {
  name: string;
  kind: 'open' | 'close' | 'empty';
  attributes: string;
  /** Where the tag begins and where the text behind it does. */
  start: number;
  end: number;
}

/**
 * XML allows no "<" inside a tag. Stopping there, and never taking a part of a name, keeps a file of unfinished
 * tags from being searched to its end for each of them.
 */
const TAG = /<(\/?)(?:[\w.-]+:)?([\w.-]+)(?![\w.-])([^<>"']*(?:(?:"[^<"]*"|'[^<']*')[^<>"']*)*)>/g;

/** The tags of a text one after another; whatever is no tag (declaration, comment) is passed over. */
export function* tagsOf(text: string): Generator<Tag> {
  for (const match of text.matchAll(TAG)) {
    const [whole, slash, name = '', rest = ''] = match;
    const kind = slash ? 'close' : rest.endsWith('/') ? 'empty' : 'open';
    yield { name, kind, attributes: rest, start: match.index, end: match.index + whole.length };
  }
}

export function attributeOf({ attributes }: Tag, name: string): string {
  return new RegExp(`\\s${name}\\s*=\\s*["']([^"']*)`).exec(attributes)?.[1] ?? '';
}

export function isTrue(attribute: string): boolean {
  return /^(?:1|true)$/i.test(attribute);
}

const NAMED: Record<string, string> = { lt: '<', gt: '>', quot: '"', apos: "'", amp: '&' };

/** Each reference is read once, so an escaped reference stays the text that its author saw. */
export function decodeXml(text: string): string {
  if (!text.includes('&')) return text;
  return text.replace(
    /&(?:#x([0-9a-f]+)|#([0-9]+)|(lt|gt|quot|apos|amp));/gi,
    (whole, hex, decimal, name) => {
      if (name) return NAMED[name] ?? whole;
      const code = hex ? Number.parseInt(hex, 16) : Number(decimal);
      return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : whole;
    },
  );
}
