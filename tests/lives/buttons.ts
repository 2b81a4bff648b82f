/** What a view offers, read from its template without a page. */

interface Template {
  strings: readonly string[];
  values: readonly unknown[];
}

const isTemplate = (value: unknown): value is Template =>
  typeof value === 'object' && value !== null && 'strings' in value;

/** Its buttons by their text; pressing one does what it does on the page. */
export function buttonsIn(face: unknown): Map<string, () => unknown> {
  const handlers: ((event: object) => unknown)[] = [];
  const markup = (value: unknown): string => {
    if (Array.isArray(value)) return value.map(markup).join('');
    if (isTemplate(value))
      return value.strings.map((text, place) => text + markup(value.values[place])).join('');
    if (typeof value === 'function') return `{${handlers.push(value as never) - 1}}`;
    return ['string', 'number', 'boolean'].includes(typeof value) ? String(value) : '';
  };
  const buttons = markup(face).matchAll(/<button([^>]*)>([^<]*)<\/button>/g);
  return new Map(
    [...buttons].flatMap(([, attributes = '', text = '']) => {
      const [, handler] = /@click=\{(\d+)\}/.exec(attributes) ?? [];
      const press = () => handlers[Number(handler)]!({ currentTarget: { closest: () => null } });
      return handler === undefined || attributes.includes('?disabled=true') ? [] : [[text.trim(), press]];
    }),
  );
}
