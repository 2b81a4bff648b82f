import { type Fields, fieldsOf, isFields } from '../../shared/records';

const MOST_FIELDS = 25;
const MOST_KEYS = 40;

/** The names and types of an answer's fields, without any value, for a report of what the portal changed. */
export function extractSchemaKeys(answer: unknown): string[] {
  return firstFields(fieldsOf(answer))
    .flatMap(([name, value]) =>
      isFields(value)
        ? firstFields(value).map(([inner, held]) => `${name}.${inner}:${typeName(held)}`)
        : [`${name}:${typeName(value)}`],
    )
    .slice(0, MOST_KEYS);
}

const firstFields = (record: Fields) => Object.entries(record).slice(0, MOST_FIELDS);
const typeName = (value: unknown) => (Array.isArray(value) ? 'arr' : typeof value);
