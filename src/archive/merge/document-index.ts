import type { LedgerDocument } from '../../tax-engine/ledger-document';
import { type DocumentKeys, isThin, keysOf, uuidOf } from './document-keys';
import { mergedDocument } from './merge-document';

/** What became of the documents that came in. */
export interface MergeCounts {
  addedCount: number;
  updatedCount: number;
  duplicateSkippedCount: number;
}

/** Whether a document came, or became what it is, when its month had long been read. */
export type IsLate = (doc: LedgerDocument, before?: LedgerDocument) => boolean;

/**
 * The documents of one archive, each of them once. A document keeps its position for as long as the
 * index lives, and none is changed in place: a change puts another one there.
 */
export class DocumentIndex {
  private readonly list: LedgerDocument[] = [];
  private readonly positions: Record<keyof DocumentKeys, Map<string, number>> = {
    uuid: new Map(),
    internal: new Map(),
    signature: new Map(),
    loose: new Map(),
  };
  /** What is not stored yet: the documents, and the months that they are or were in. */
  private readonly unsaved = { positions: new Set<number>(), months: new Set<string>() };

  /** Takes the documents as stored ones; of two that are the same the fuller one stays. */
  constructor(stored: readonly LedgerDocument[]) {
    for (const doc of stored) {
      const position = this.find(doc);
      if (position === undefined) this.put(this.list.length, doc);
      else {
        const held = this.list[position]!;
        const isFuller = (doc.hydrated && !held.hydrated) || (doc.totalAmount > 0 && !(held.totalAmount > 0));
        this.replace(position, isFuller ? { ...held, ...doc } : held);
        this.unsaved.months.add(doc.monthKey);
      }
    }
  }

  get docs(): readonly LedgerDocument[] {
    return this.list;
  }

  /** The document as it is here, if it is. */
  held(doc: LedgerDocument): LedgerDocument | undefined {
    const position = this.find(doc);
    return position === undefined ? undefined : this.list[position];
  }

  merge(incoming: readonly LedgerDocument[], isLate: IsLate = () => false): MergeCounts {
    const counts = { addedCount: 0, updatedCount: 0, duplicateSkippedCount: 0 };
    for (const doc of incoming) {
      if (!uuidOf(doc) && !doc.internalId && !doc.dateIssued) continue;
      const position = this.find(doc);
      const held = position === undefined ? undefined : this.list[position];
      const merged = held ? mergedDocument(held, doc) : doc;
      if (merged)
        this.replace(
          position ?? this.list.length,
          isLate(merged, held) ? { ...merged, lateAt: Date.now() } : merged,
        );
      if (position === undefined) counts.addedCount++;
      else if (merged) counts.updatedCount++;
      else counts.duplicateSkippedCount++;
    }
    return counts;
  }

  replace(position: number, doc: LedgerDocument): void {
    const earlier = this.list[position];
    if (earlier) this.unsaved.months.add(earlier.monthKey);
    this.unsaved.months.add(doc.monthKey);
    this.unsaved.positions.add(position);
    this.put(position, doc);
  }

  /** Takes what is stored, perhaps by someone else meanwhile; a change of our own that is not stored yet stays. */
  adopt(stored: readonly LedgerDocument[]): void {
    for (const doc of stored) {
      const position = this.find(doc);
      if (position === undefined) this.put(this.list.length, doc);
      else if (!this.unsaved.positions.has(position)) this.put(position, doc);
      // Ours takes its place, perhaps in another month.
      else this.unsaved.months.add(doc.monthKey);
    }
  }

  get unsavedMonthKeys(): ReadonlySet<string> {
    return this.unsaved.months;
  }

  /** The months that have to be written, each with all its documents. */
  unsavedMonths(): Map<string, LedgerDocument[]> {
    const months = new Map<string, LedgerDocument[]>();
    for (const month of this.unsaved.months) months.set(month, []);
    for (const doc of this.list) months.get(doc.monthKey)?.push(doc);
    return months;
  }

  markSaved(): void {
    this.unsaved.positions.clear();
    this.unsaved.months.clear();
  }

  private put(position: number, doc: LedgerDocument): void {
    this.list[position] = doc;
    const keys = keysOf(doc);
    for (const name of ['uuid', 'internal', 'signature'] as const)
      if (keys[name]) this.positions[name].set(keys[name], position);
    const { loose } = this.positions;
    if (keys.loose && !loose.has(keys.loose)) loose.set(keys.loose, position);
  }

  private find(doc: LedgerDocument): number | undefined {
    const keys = keysOf(doc);
    const byUuid = keys.uuid ? this.positions.uuid.get(keys.uuid) : undefined;
    if (byUuid !== undefined) return byUuid;
    const uuidsAgree = (position: number) => {
      const other = uuidOf(this.list[position]!);
      return !other || !keys.uuid || other === keys.uuid;
    };
    for (const name of ['internal', 'signature', 'loose'] as const) {
      const position = keys[name] ? this.positions[name].get(keys[name]) : undefined;
      if (position === undefined || !uuidsAgree(position)) continue;
      if (name !== 'loose' || isThin(doc) || isThin(this.list[position]!)) return position;
    }
    return undefined;
  }
}
