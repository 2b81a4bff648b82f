import type { Numeric } from '../../documents/money';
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

/** By this an invoice is known again. Older versions took a deduction for a charge: its minus makes no other one. */
export function contentToHash(item: PulledItem): PulledDocument {
  const document = documentOf(item);
  const lines = document.lines.map((line) => ({
    ...line,
    ...(line.unitPriceEgp !== undefined && { unitPriceEgp: withoutMinus(line.unitPriceEgp) }),
    ...(line.sold !== undefined && { sold: withoutMinus(line.sold) }),
  }));
  return { ...document, lines };
}

function withoutMinus(price: Numeric): string {
  return asText(price).replace(/^-/, '');
}
