import { randomHex } from '../shared/bytes';
import type { KnownEntries } from '../shared/known-entries';
import { changeRecord } from '../shared/storage';

/** From which devices' snapshots the data here comes. */
export const KEY_ORIGINS = 'quorvalen_backup_origins';

/** Each snapshot takes it along, so that whoever restores it knows what else is in there. */
export interface Origins {
  /** By device: this one has begun with its data, and what it had until then are earlier states of this one, too. */
  began: Readonly<Record<string, number>>;
  /** By device: the newest of its snapshots that is in here. */
  taken: Readonly<Record<string, Taken>>;
}

interface Taken {
  /** See `madeAt`. */
  at: number;
  /** See `KnownEntries`; none where what is here says nothing of it. */
  hashes?: readonly string[];
}

export interface StoredOrigins extends Origins {
  /** The name of this device in its snapshots. */
  device: string;
  /** When it was taken into use in place of another, or beside it: what others had saved until then is offered here. */
  begunAt?: number;
  /** Its owner has gone back to an earlier state since it has this name. */
  wentBack?: true;
  /** The owner goes on without the rest of that. */
  isComplete?: true;
  /** When it last made a snapshot for which there was no room here: only the server may have it. */
  sentAloneAt?: number;
}

declare module '../shared/storage' {
  interface StoredRecords {
    [KEY_ORIGINS]: StoredOrigins;
  }
}

/** A snapshot of any device, as far as it tells of it. */
export interface Made {
  snapshotId: string;
  device?: string | undefined;
  origins?: Origins | undefined;
}

/** By the clock of its device, which no server changes; milliseconds since the epoch. */
export const madeAt = (snapshotId: string) => Number(snapshotId.split('_')[1]) || 0;

/** The device gets its name when it is asked for first. */
export async function ownOrigins(): Promise<StoredOrigins> {
  const nothingYet = () => ({ device: randomHex(8), began: {}, taken: {} });
  return (await changeRecord(KEY_ORIGINS, (stored) => (stored ? undefined : nothingYet())))!;
}

/** Whether it is an earlier state of this device. Another's copy of the books may be an old one. */
export function isOwnState({ device, began }: StoredOrigins, made: Made): boolean {
  return made.device === device || madeAt(made.snapshotId) <= (began[made.device ?? ''] ?? -1);
}

/** What each side has had of the other's, so that neither an older state nor what it has removed comes back. */
export function knownWith({ device, taken, wentBack }: StoredOrigins, made: Made): KnownEntries {
  const there = made.origins?.taken ?? {};
  const timesThere = { ...there, [made.device ?? '']: { at: madeAt(made.snapshotId) } };
  const hashesOf = (all: readonly (Taken | undefined)[]) => new Set(all.flatMap((one) => one?.hashes ?? []));
  /** A device has seen what it took, and earlier snapshots of those that it took from. */
  const earlier = (of: Origins['taken'], than: Readonly<Record<string, { at: number }>>) =>
    Object.entries(of).flatMap(([id, one]) => (one.at <= (than[id]?.at ?? -1) ? [one] : []));
  const ownTimes = Object.fromEntries(Object.entries(taken).filter(([, { hashes }]) => hashes));
  return {
    here: hashesOf([...Object.values(taken), there[device], ...earlier(there, ownTimes)]),
    there: hashesOf([
      ...earlier(taken, timesThere),
      ...(wentBack && !there[device] ? [] : Object.values(there)),
    ]),
  };
}

/** The snapshot's data is here now: the first that there is, beside what there was, or in its place. */
export async function noteTaken(
  { snapshotId, device: maker, origins }: Made,
  hashes: readonly string[],
  came: 'first' | 'beside' | 'instead',
  /** It is what this device was taken into use with. */
  isBeginning: boolean,
): Promise<void> {
  const at = madeAt(snapshotId);
  const { device, began, taken, isComplete, ...stored } = await ownOrigins();
  const begunAt = isBeginning ? Date.now() : stored.begunAt;
  const isFromBefore = came !== 'beside' || at <= (begunAt ?? 0);
  const now: StoredOrigins = {
    ...stored,
    device,
    began: latest([began, isFromBefore && origins?.began, isFromBefore && maker && { [maker]: at }], Number),
    taken: latest(
      [came === 'beside' && taken, origins?.taken, maker && { [maker]: { at, hashes } }],
      (one) => one.at,
    ),
    ...(begunAt && { begunAt }),
    ...(!isBeginning && isComplete && { isComplete }),
  };
  await changeRecord(KEY_ORIGINS, () => (came === 'instead' ? anew(now) : now));
}

/**
 * Who has gone back wants what is here now, though others may have seen it removed: as if he had entered it anew, on a
 * device of which they know nothing.
 */
function anew({ taken, ...others }: StoredOrigins): StoredOrigins {
  const times = Object.entries(taken).map(([id, { at }]) => [id, { at }]);
  return { ...renamed({ ...others, taken: Object.fromEntries(times) }, Date.now()), wentBack: true };
}

/** As if this device had begun with what it had until then. */
function renamed({ device, began, taken, ...others }: StoredOrigins, until: number): StoredOrigins {
  return {
    ...others,
    device: randomHex(8),
    began: { ...began, [device]: until },
    taken: { ...taken, [device]: { at: until } },
  };
}

export async function noteSentAlone(snapshotId: string): Promise<void> {
  await changeRecord(KEY_ORIGINS, (stored) => stored && { ...stored, sentAloneAt: madeAt(snapshotId) });
}

/** Another computer has a copy of this browser profile, and has saved something since: the two are two devices. */
export async function partFromCopy(since: Made): Promise<void> {
  await changeRecord(KEY_ORIGINS, (stored) =>
    stored && stored.device === since.device ? renamed(stored, madeAt(since.snapshotId) - 1) : undefined,
  );
}

function latest<T>(
  maps: readonly (Readonly<Record<string, T>> | '' | false | undefined)[],
  timeOf: (entry: T) => number,
): Record<string, T> {
  const entries = maps.flatMap((map) => Object.entries(map || {}));
  return Object.fromEntries(entries.sort(([, a], [, b]) => timeOf(a) - timeOf(b)));
}
