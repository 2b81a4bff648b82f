import { textOf } from '../../shared/records';
import { asText } from '../../shared/text';
import type { PulledDocument, PulledItem } from './pulled-item';

/** What the owner has chosen of a system's invoices. */

/** An old sale changes, too, with a late payment or a note; it was entered before the owner began here. */
export function isBefore(since: unknown, sold: string): boolean {
  return textOf(since) !== '' && sold !== '' && sold.slice(0, 10) < asText(since);
}

/** The owner doesn't go by the system's product codes: products are then told by their names. */
export function withoutOwnCodes<Item extends PulledItem>(item: Item): Item {
  const document = documentOf(item);
  return {
    ...item,
    document: { ...document, lines: document.lines.map(({ externalCode: _, ...line }) => line) },
  };
}

export function documentOf({ document }: PulledItem): PulledDocument {
  return document as PulledDocument;
}
