import { chain } from '../shared/chain';
import type { LedgerDocument } from '../tax-engine/ledger-document';
import { archiveOwner } from './archive-records';
import { monthsOf } from './stored/contents';
import { linesKey } from './stored/form';
import { readLines, readMonths } from './stored/months';

/**
 * One company's archive for those who show it again and again. It needs the browser's database alone, so
 * that a worker thread can hold it; whoever has the extension's storage tells it when the archive's stamp
 * has changed (`readStamp`).
 */
export interface ArchiveReader {
  /**
   * The documents without their lines, newest first. Reads only months that changed since it was last
   * asked; the same list again when none did.
   */
  documents(): Promise<readonly LedgerDocument[]>;
  /** These documents with their lines, as files and prints need them; those of others stay as they are. */
  withLines(docs: readonly LedgerDocument[]): Promise<LedgerDocument[]>;
}

export function archiveReader(taxRin: unknown): ArchiveReader {
  const owner = archiveOwner(taxRin);
  const inTurn = chain();
  let revision = 0;
  let months = new Map<string, { revision: number; docs: readonly LedgerDocument[] }>();
  let all: readonly LedgerDocument[] = [];

  async function documents(): Promise<readonly LedgerDocument[]> {
    const stored = await readMonths(owner, (month, written) => months.get(month)?.revision !== written);
    if (stored.contents.revision === revision) return all;
    revision = stored.contents.revision;
    months = new Map(
      monthsOf(stored.contents).map(([month, entry]) => [
        month,
        { revision: entry.revision, docs: stored.months.get(month) ?? months.get(month)!.docs },
      ]),
    );
    all = [...months.values()].flatMap(({ docs }) => docs);
    return all;
  }

  return {
    documents: () => inTurn(documents),
    async withLines(docs) {
      const lines = await readLines(owner, new Set(docs.map(({ monthKey }) => monthKey)));
      return docs.map((doc) => {
        const own = doc.lines ?? lines.get(linesKey(doc));
        return own ? { ...doc, lines: own } : doc;
      });
    },
  };
}
