/**
 * An issue date as DD.MM.YYYY for the return's draft: the date written in the text where it names an
 * offset, else the date in UTC. What is no date stays as it is.
 */
export function formatDateDdMmYyyy(value: string): string {
  const text = value.trim();
  if (/^\d{2}\.\d{2}\.\d{4}$/.test(text)) return text;
  const written = /^(\d{4}-\d{2}-\d{2})T.*[+-]\d{2}:\d{2}$/.exec(text)?.[1];
  const time = Date.parse(text);
  if (!written && Number.isNaN(time)) return text;
  return (written ?? new Date(time).toISOString().slice(0, 10)).split('-').reverse().join('.');
}
