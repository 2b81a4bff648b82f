import { INVOICE_NUMBER_IN_USE } from '../../queue/status';
import { wasEntered } from './decisions';
import type { LocalQueueItem } from './records';
import { shareNumber, standsFor } from './shared-number';
import { tellChange } from './source-change';

/**
 * An invoice that its system deleted and wrote anew waits for its number as long as the portal's cancellation of the
 * first isn't known here. The number never gets free: the cancelled one then offers to copy the other.
 */
export function offerInCancelled(items: Map<string, LocalQueueItem>): void {
  const waiting = [...items.values()].filter(
    (item) => item.problems.includes(INVOICE_NUMBER_IN_USE) && !wasEntered(item),
  );
  for (const item of waiting) {
    const { id, content_hash, document, source_total } = item;
    const cancelled = [...items.values()].findLast(
      (other) => shareNumber(item, other) && standsFor(item, other),
    );
    if (!cancelled) continue;
    const content = { id, hash: content_hash, document };
    tellChange(items, cancelled, source_total && { ...source_total, content });
    if (cancelled.source_change?.content?.id === id) items.delete(id);
  }
}
