import { lacksCode, linesOf } from '../../item-codes/line-codes';
import { ITEM_CODE_PENDING_APPROVAL, ITEM_CODE_UNMAPPED } from '../../queue/status';
import { asText, oneLine } from '../../shared/text';
import type { LocalQueueAdapter } from '../queue/adapter';
import type { LocalQueueItem } from '../queue/records';

/** Which invoices to keep back; all that lack a code when neither is given. */
export interface HoldRequest {
  id: string;
  /** The owner's own code. */
  code: string;
}

/** Keeps invoices of the device's queue, if it has one, back until the tax authority has approved an item code. */
export async function holdForItemCode(
  queue: Pick<LocalQueueAdapter, 'updateAll'> | null,
  request: HoldRequest,
) {
  const held = await queue?.updateAll((item) => {
    const canWait = item.status === 'review' || item.status === 'approved';
    return canWait && isMeant(item, request) ? onHold(item, request.code) : null;
  });
  const held_ids = held?.map(({ id }) => id) ?? [];
  return {
    ok: true as const,
    status: 'queued_review' as const,
    problem: ITEM_CODE_PENDING_APPROVAL,
    held_count: held_ids.length,
    held_ids,
  };
}

function isMeant(item: LocalQueueItem, { id, code }: HoldRequest): boolean {
  const uncoded = linesOf(item.document).filter(lacksCode);
  if (id && item.id === id) return true;
  if (item.client) return false;
  if (!code) return !id && uncoded.length > 0;
  const names = uncoded.flatMap(({ externalCode, sku, description }) => [externalCode, sku, description]);
  return [item.pending_item_code, ...names].some((name) => oneLine(asText(name)) === oneLine(code));
}

function onHold(item: LocalQueueItem, code: string): LocalQueueItem {
  // The owner has done his part: the invoice no longer asks him for a code.
  const others = item.problems.filter(
    (problem) => problem !== ITEM_CODE_PENDING_APPROVAL && problem !== ITEM_CODE_UNMAPPED,
  );
  return {
    ...item,
    status: 'review',
    problems: [...others, ITEM_CODE_PENDING_APPROVAL],
    pending_item_code: code || item.pending_item_code,
  };
}
