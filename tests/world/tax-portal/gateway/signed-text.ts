type Value = string | number | boolean | null | readonly Value[] | { readonly [name: string]: Value };

/**
 * The text of a document that its signature covers, as the authority writes it. Made apart from the
 * extension's own, so that a mistake in one of the two shows.
 */
export function signedText(document: { readonly [name: string]: Value }): string {
  const parts: string[] = [];
  const quote = (text: string) => parts.push(`"${text}"`);
  const write = (value: Value): void => {
    if (value === null) quote('');
    else if (typeof value === 'string') parts.push(JSON.stringify(value));
    else if (typeof value !== 'object') quote(String(value));
    else
      for (const name of Object.keys(value).sort((a, b) => (a < b ? -1 : 1)))
        writeMember(name, (value as Record<string, Value>)[name]!);
  };
  const writeMember = (name: string, value: Value): void => {
    quote(name.toUpperCase());
    if (!Array.isArray(value)) write(value);
    else
      for (const element of value) {
        quote(name.toUpperCase());
        write(element);
      }
  };
  write(document);
  return parts.join('');
}
