/**
 * The browser hands every change of a record whole to every open page. A long map therefore stands in
 * several records, of which a step rewrites one.
 */
export const PART_SIZE = 100;
/** The last record takes whatever comes after the others are full. */
const PARTS = 50;

type Digit = 0 | 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9;
export type FurtherPart<K extends string> = `${K}_${Digit}${Digit}`;

/** The map's own name, then those of its further records. */
export function partKeys<K extends string>(key: K): readonly (K | FurtherPart<K>)[] {
  const further = Array.from({ length: PARTS - 1 }, (_, index) => String(index + 1).padStart(2, '0'));
  return [key, ...further.map((number) => `${key}_${number}` as FurtherPart<K>)];
}
