import { isPulled } from '../queue/item';
import type { QueueItem } from '../queue/records';
import { rightTime } from '../shared/right-time';

const LENGTH = 25;
const STEPS = 500;

/** What tells of a queued invoice which number it has, and whose series that is of. */
export type Numbered = Pick<QueueItem, 'internal_id' | 'source'>;

interface NumberSources {
  /** The newest first. */
  items: readonly Numbered[];
  /** Numbers of earlier documents, the newest first. */
  archived: readonly string[];
  /** What the books propose; empty without them. */
  proposed: string;
}

/**
 * A free number that goes on from the latest one. A connected system's series is left to it: its own next
 * invoice would come with the same number and be taken for a copy.
 */
export function nextInvoiceNumber(
  { items, archived, proposed }: NumberSources,
  now = new Date(rightTime()),
): string {
  const queued = items.map(({ internal_id = '' }) => internal_id.trim()).filter(Boolean);
  const known = [...queued, ...archived.map((number) => number.trim())];
  const taken = new Set(known.map((number) => number.toUpperCase()));
  const isFree = (number: string) => !taken.has(number.toUpperCase());
  const foreign = new Set(
    items.filter(isPulled).map(({ internal_id = '' }) => split(internal_id.trim())?.prefix),
  );
  const isOurs = (number: string) => !foreign.has(split(number)?.prefix);

  if (proposed && isFree(proposed) && isOurs(proposed)) return proposed;
  for (const number of known) {
    const next = isOurs(number) && following(number).find(isFree);
    if (next) return next;
  }
  return numberOfDay('INV', isFree, now);
}

/** Where there is no number to go on from. */
export function numberOfDay(series: string, isFree: (number: string) => boolean, now = new Date()): string {
  const day = now.toISOString().slice(0, 10).replaceAll('-', '');
  const ofDay = Array.from({ length: 999 }, (_, n) => `${series}-${day}-${String(n + 1).padStart(3, '0')}`);
  return ofDay.find(isFree) ?? `INV-${String(now.getTime()).slice(-6)}`;
}

/** The part before the running number, and that number; undefined when there is none at the end. */
function split(number: string) {
  const [digits] = /\d{1,12}$/.exec(number) ?? [];
  return digits === undefined ? undefined : { prefix: number.slice(0, -digits.length), digits };
}

/** The numbers after this one, in its own form; none when it doesn't end in a digit. */
export function following(number: string): string[] {
  const parts = split(number);
  if (!parts) return [];
  const { prefix, digits } = parts;
  return Array.from({ length: STEPS }, (_, step) => {
    const next = String(Number(digits) + step + 1).padStart(digits.length, '0');
    return (prefix + next).slice(0, LENGTH);
  });
}
