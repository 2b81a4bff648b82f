import { inDatabase, requested } from '../../shared/database';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { keysOf, uuidOf } from '../merge/document-keys';
import { withoutRepeats } from '../normalize/address';
import { type Contents, monthsOf } from './contents';
import { contentsIn, DATABASE, type Lines, linesKey, putMonth } from './form';

/** Months of an archive, the newest first like their documents, with the contents of the same instant. */
export interface StoredMonths {
  contents: Contents;
  months: Map<string, LedgerDocument[]>;
}

/** The documents without their lines, unless `withLines`. */
export function readMonths(
  owner: string,
  isMeant: (month: string, revision: number) => boolean,
  { withLines = false } = {},
): Promise<StoredMonths> {
  return inDatabase(DATABASE, 'readonly', async (stores) => {
    const contents = await contentsIn(stores, owner);
    const meant = monthsOf(contents).filter(([month, { revision }]) => isMeant(month, revision));
    const read = meant.map(async ([month]): Promise<[string, LedgerDocument[]]> => {
      const [docs, lines] = await Promise.all([
        requested<LedgerDocument[]>(stores('months').get([owner, month])),
        withLines ? requested<Lines>(stores('lines').get([owner, month])) : null,
      ]);
      for (const doc of docs) {
        mendAddresses(doc);
        if (lines) addLines(doc, lines);
      }
      return [month, docs];
    });
    return { contents, months: new Map(await Promise.all(read)) };
  });
}

/** Earlier versions kept them with their repeats. */
function mendAddresses(doc: LedgerDocument): void {
  for (const address of ['receiverAddr', 'issuerAddr'] as const)
    if (doc[address]) doc[address] = withoutRepeats(doc[address]);
}

function addLines(doc: LedgerDocument, lines: Lines): void {
  const own = lines.get(linesKey(doc));
  if (own) doc.lines = own;
}

/** The lines of these months' documents, by `linesKey`. */
export function readLines(owner: string, months: ReadonlySet<string>): Promise<Lines> {
  return inDatabase(DATABASE, 'readonly', async (stores) => {
    const read = [...months].map((month) =>
      requested<Lines | undefined>(stores('lines').get([owner, month])),
    );
    return new Map((await Promise.all(read)).flatMap((lines) => [...(lines ?? [])]));
  });
}

/** The months in which one of the documents may lie, whatever its date says. */
export function monthsHolding(owner: string, docs: readonly LedgerDocument[]): Promise<string[]> {
  return inDatabase(DATABASE, 'readonly', async (stores) => {
    const months = Object.keys((await contentsIn(stores, owner)).months);
    // Without a uuid it may be any document of its number, and those are noted by their uuids.
    if (!docs.every(uuidOf)) return months;
    const wanted = new Set(docs.flatMap((doc) => [uuidOf(doc), keysOf(doc).loose]).filter(Boolean));
    const held = await Promise.all(
      months.map((month) => requested<string[]>(stores('keys').get([owner, month]))),
    );
    return months.filter((_, index) => held[index]!.some((key) => wanted.has(key)));
  });
}

/**
 * Replaces these months. Resolves the new contents, or null and writes nothing when the archive is no
 * longer at the given revision: someone else has written meanwhile.
 */
export function writeMonths(
  owner: string,
  revision: number,
  months: ReadonlyMap<string, readonly LedgerDocument[]>,
): Promise<Contents | null> {
  return inDatabase(DATABASE, 'readwrite', async (stores) => {
    const contents = await contentsIn(stores, owner);
    if (contents.revision !== revision) return null;
    contents.revision++;
    for (const [month, docs] of months) putMonth(stores, owner, contents, month, docs);
    await requested(stores('contents').put(contents, owner));
    return contents;
  });
}
