import type { Company } from '../../company/company';
import type { LocalQueueAdapter } from '../../localfirst/queue/adapter';
import { freshItem, type LocalQueueItem } from '../../localfirst/queue/records';
import type { PutReply } from '../../localfirst/queue/replies';
import { settledAmong } from '../../localfirst/queue/settled';
import { fieldsOf } from '../../shared/records';
import type { readyInvoice } from './queue-item';

type Ready = ReturnType<typeof readyInvoice>;

/**
 * What the queue says of invoices that it has under their stored numbers: earlier versions took "INV-01041" for the
 * 1041 that its cell holds. Nothing for all others.
 */
export async function takenEarlier(
  invoices: readonly Ready[],
  queue: LocalQueueAdapter,
  company: Company,
): Promise<ReadonlyMap<Ready, PutReply>> {
  const renamed = invoices.filter(({ entry, storedNumber }) => storedNumber !== entry.number);
  if (renamed.length === 0) return new Map();
  await queue.ready();
  const held = queue.items();
  const stored = await Promise.all(renamed.map(async ({ storedItem }) => freshItem(await storedItem())));
  const settled = await settledAmong(stored, company);
  const found = stored.map((item) => held.find((other) => isSameSale(other, item)) ?? settled(item));
  return new Map(
    renamed.flatMap((invoice, index) => {
      const [item, known] = [stored[index]!, found[index]];
      if (!known || !isSameSale(known, item)) return [];
      const same_content = known.content_hash === item.content_hash;
      return [[invoice, { ok: true, id: known.id, duplicate: true, same_content, problems: known.problems }]];
    }),
  );
}

/** Numbers may begin again each year. */
function isSameSale(known: LocalQueueItem, item: LocalQueueItem): boolean {
  const [one, other] = [known, item].map(({ document }) => fieldsOf(document));
  return (
    known.source === item.source &&
    known.internal_id === item.internal_id &&
    [known.doc_kind, known.given_kind].includes(item.doc_kind) &&
    String(one?.dateTimeIssued).slice(0, 10) === String(other?.dateTimeIssued).slice(0, 10)
  );
}
