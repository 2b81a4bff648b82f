/*
 * Applies the item map to the device's queue after the map has changed. The account in storage
 * decides whether there is a local queue at all; without one the answer is 0. Invoices outside
 * review are passed over, and so are those that the map does not alter, so the result counts real
 * changes.
 */
import { ownRecord } from '../../company/own-records';
import { KEY_ACCOUNT } from '../../core/account/account-record';
import { codesFor, type ItemMap, KEY_LOCAL_ITEM_MAP } from '../../item-codes/item-map';
import { codedLine, entryOf, isUsable, lacksCode, linesOf, withLines } from '../../item-codes/line-codes';
import { isFields } from '../../shared/records';
import { storedRecord } from '../../shared/storage';
import { CODE_PROBLEMS, codeProblems } from '../document/invoice-problems';
import type { LocalQueueAdapter } from '../queue/adapter';
import type { LocalQueueItem } from '../queue/records';
import { localAdapterOf } from '../queue/runtime';

export async function reevaluateLocalQueueWithItemMap(): Promise<number> {
  const adapter = await localAdapterOf(await storedRecord(KEY_ACCOUNT));
  return adapter ? reevaluateWithItemMap(adapter) : 0;
}

/** Gives the waiting invoices the codes that the map holds now, and frees those that lack none; how many changed. */
export async function reevaluateWithItemMap(
  queue: Pick<LocalQueueAdapter, 'company' | 'updateAll'>,
): Promise<number> {
  const map = (await ownRecord(KEY_LOCAL_ITEM_MAP, queue.company)) ?? {};
  return (await queue.updateAll((item) => reevaluated(item, codesFor(item.client, map)))).length;
}

function reevaluated(item: LocalQueueItem, map: ItemMap): LocalQueueItem | null {
  const { document, pending_item_code } = item;
  if (item.status !== 'review' || !isFields(document)) return null;
  const before = linesOf(document);
  const lines = before.map((line) => codedLine(line, map));
  const awaited = entryOf(map, pending_item_code);
  const isFreed = awaited !== undefined && isUsable(awaited);
  // Unchanged lines are recognised by identity, so codedLine has to hand back the same object when
  // it has nothing to change. An invoice whose awaited code has become usable goes on even if its
  // lines stay as they were.
  if (!isFreed && lines.every((line, index) => line === before[index])) return null;
  const problems = item.problems.filter((code) => !CODE_PROBLEMS.includes(code));
  return {
    ...item,
    document: withLines(document, lines) as LocalQueueItem['document'],
    pending_item_code: lines.some(lacksCode) && !isFreed ? pending_item_code : '',
    problems: [...problems, ...codeProblems(lines)],
  };
}
