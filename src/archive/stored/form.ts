import { type Database, requested, type Stores } from '../../shared/database';
import type { LedgerDocument, LedgerLine } from '../../tax-engine/ledger-document';
import { withTaxOpen } from '../document-gaps';
import { keysOf, uuidOf } from '../merge/document-keys';
import { newestFirst } from '../merge/merge-docs';
import { type Contents, EMPTY, totalsOf } from './contents';

/**
 * Each archive's contents lie under its owner. All else lies under the owner and the month: its documents
 * without their lines, which make up most of it and which few readers need; the lines; and by what the
 * documents are known again, so that one can be found without reading every month.
 */
export const DATABASE: Database = {
  name: 'quorvalen_archive',
  version: 3,
  stores: { contents: {}, months: {}, lines: {}, keys: {} },
  upgrade(stores, earlier) {
    if (earlier.objectStoreNames.contains('revisions')) separateLines(stores, earlier);
    else void openReceipts(stores);
  },
};

export type Lines = Map<string, LedgerLine[]>;

/** Under which a document's lines lie in its month. */
export const linesKey = (doc: LedgerDocument): string => uuidOf(doc) || keysOf(doc).signature;

/** Replaces a month, and notes it in the contents. */
export function putMonth(
  stores: Stores,
  owner: string,
  contents: Contents,
  month: string,
  docs: readonly LedgerDocument[],
): void {
  const key = [owner, month];
  if (!docs.length) {
    for (const name of ['months', 'lines', 'keys']) stores(name).delete(key);
    delete contents.months[month];
    return;
  }
  const lines: Lines = new Map();
  for (const doc of docs) if (doc.lines?.length) lines.set(linesKey(doc), doc.lines);
  stores('months').put(
    newestFirst(docs).map(({ lines: _, ...figures }) => figures),
    key,
  );
  stores('lines').put(lines, key);
  stores('keys').put(
    docs.map((doc) => uuidOf(doc) || keysOf(doc).loose),
    key,
  );
  contents.months[month] = { ...totalsOf(docs), revision: contents.revision };
}

/** Version 1 kept the lines within the documents, and no contents. */
function separateLines(stores: Stores, earlier: IDBDatabase): void {
  const archives = new Map<string, Contents>();
  const cursor = stores('months').openCursor();
  cursor.onsuccess = () => {
    const { result } = cursor;
    if (!result) {
      for (const [owner, contents] of archives) stores('contents').put(contents, owner);
      earlier.deleteObjectStore('revisions');
      return;
    }
    const [owner, month] = result.key as [string, string];
    const contents = archives.get(owner) ?? { revision: 1, months: {} };
    archives.set(owner, contents);
    putMonth(stores, owner, contents, month, (result.value as LedgerDocument[]).map(reopened));
    result.continue();
  };
}

/** It also took a list's row for the whole document where table tax of 5 % looked like VAT: ask for those anew. */
function reopened(doc: LedgerDocument): LedgerDocument {
  const isRow = doc.source === 'eta_portal' && doc.hydrated && !doc.lines?.length;
  const isDoubtful = isRow && doc.vatAmount > 0 && Math.abs(doc.vatAmount - doc.netAmount * 0.05) < 0.015;
  return isDoubtful
    ? { ...doc, hydrated: false, needsHydrate: true, vatDeductible: false }
    : withTaxOpen(doc);
}

/** Version 2 counted no receipt among the documents that are still to be asked for. */
async function openReceipts(stores: Stores): Promise<void> {
  for (const owner of (await requested(stores('contents').getAllKeys())) as string[]) {
    const contents = await contentsIn(stores, owner);
    for (const [month, totals] of Object.entries(contents.months)) {
      const docs = (await requested<LedgerDocument[]>(stores('months').get([owner, month]))).map(withTaxOpen);
      stores('months').put(docs, [owner, month]);
      Object.assign(totals, totalsOf(docs));
    }
    stores('contents').put(contents, owner);
  }
}

export async function contentsIn(stores: Stores, owner: string): Promise<Contents> {
  return (await requested<Contents | undefined>(stores('contents').get(owner))) ?? structuredClone(EMPTY);
}
