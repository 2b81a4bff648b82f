import { hasMissingCode } from '../../queue/item-codes';
import type { QueueItem } from '../../queue/records';
import type { ItemCodesState } from '../records';

const RESCAN_MS = 10 * 60_000;

/** The first login brings a scan; after it, only invoices that wait for a code do. */
export function itemCodesNeeded(
  items: Record<string, QueueItem>,
  found: ItemCodesState | undefined,
  ownerAsks: boolean,
  now = Date.now(),
): boolean {
  if (!found?.at) return true;
  return hasMissingCode(items) && (ownerAsks || now - found.at >= RESCAN_MS);
}
