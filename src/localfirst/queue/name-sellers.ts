import { BOOKS } from '../../accounting/records';
import type { Company } from '../../company/company';
import { numbersOf } from '../../company/tax-numbers';
import { namedSeller } from '../../queue/item';
import { fieldsOf, listOf } from '../../shared/records';
import { localArea, storedKeys } from '../../shared/storage';
import { asText } from '../../shared/text';
import { type LocalQueueItem, wasRefused } from './records';

const UNSENT: readonly string[] = ['review', 'approved', 'signing'];

/**
 * An older version left the seller of a sale from a company's books to the login that sends it. What hasn't left yet
 * gets the number of the books that know it.
 */
export async function nameSellers(items: Iterable<LocalQueueItem>, company: Company): Promise<void> {
  const open = [...items].filter(
    (item) =>
      item.source === 'manual' &&
      item.from_books === undefined &&
      !item.uuid &&
      (UNSENT.includes(item.status) || wasRefused(item)) &&
      !namedSeller(item),
  );
  if (open.length === 0) return;
  const sellers = await sellersInBooks();
  const { present } = await numbersOf(company);
  for (const item of open) {
    const id = sellers.get(item.id);
    if (!id) continue;
    item.document = {
      ...item.document,
      issuer: { type: 'B', id },
      // The owner chose it for his account's company.
      ...(id !== present && { taxpayerActivityCode: '' }),
    } as LocalQueueItem['document'];
  }
}

/** Of each sale that was sent to signing, by its id in the queue. */
async function sellersInBooks(): Promise<ReadonlyMap<string, string>> {
  const numbered = new RegExp(`^${BOOKS.manualDocs}(\\d{9})$`);
  const keys = (await storedKeys()).filter((key) => numbered.test(key));
  const books = Object.entries(await localArea().get(keys));
  return new Map(
    books.flatMap(([key, docs]) =>
      listOf(docs).flatMap((doc): [string, string][] => {
        const id = asText(fieldsOf(doc).queueItem);
        return id ? [[id, key.slice(BOOKS.manualDocs.length)]] : [];
      }),
    ),
  );
}
