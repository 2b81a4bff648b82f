import { fieldsOf, listOf } from '../../shared/records';
import { localArea } from '../../shared/storage';
import type { Company } from '../company';
import type { LocalQueueItem } from './records';

/**
 * Every step of an invoice writes the whole queue, and the browser hands it to every open page. So
 * invoices that are through leave it, oldest first, each for a record of its own.
 */
const KEEP = 100;
/** How many more there may be before the next ones leave together. */
const SLACK = 50;

/** By which the queue knows an invoice again when its source delivers it once more. */
export type SettledInvoice = Pick<
  LocalQueueItem,
  'id' | 'internal_id' | 'doc_kind' | 'content_hash' | 'status' | 'problems'
>;

/** Followed by the company's id; with the invoice's id behind that, the invoice itself. */
const PREFIX = 'quorvalen_local_settled_';

export async function loadSettled({ id, formerId }: Company): Promise<readonly SettledInvoice[]> {
  const keys = [PREFIX + id, PREFIX + formerId];
  const stored = fieldsOf(await localArea().get(keys));
  return [...new Set(keys)].flatMap((key) => listOf(stored[key]) as SettledInvoice[]);
}

/** Takes the oldest settled invoices out of the queue; gives what is to be written in the same step. */
export function leaveQueue(
  items: Map<string, LocalQueueItem>,
  settled: readonly SettledInvoice[],
  company: Company,
): { settled: readonly SettledInvoice[]; records: Record<string, unknown> } {
  const through = [...items.values()].filter(isThrough);
  if (through.length <= KEEP + SLACK) return { settled, records: {} };
  const leaving = through.slice(0, -KEEP);
  for (const { id } of leaving) items.delete(id);
  const known = leaving.map(({ id, internal_id, doc_kind, content_hash, status, problems }) => {
    return { id, internal_id, doc_kind, content_hash, status, problems };
  });
  const all = [...settled, ...known];
  const own = leaving.map((item) => [`${PREFIX}${company.id}_${item.id}`, item]);
  return { settled: all, records: { ...Object.fromEntries(own), [PREFIX + company.id]: all } };
}

/** Nothing more happens to it here. The portal gives no verdict on a receipt that it took. */
function isThrough({ status, doc_kind }: LocalQueueItem): boolean {
  return status === 'valid' || status === 'cancelled' || (status === 'submitted' && doc_kind === 'receipt');
}
