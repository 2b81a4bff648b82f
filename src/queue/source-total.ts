import { documentFromSpec } from '../documents/document-from-spec';
import { editedLines } from '../documents/edited-line';
import type { DocumentLine } from '../documents/tax-document';
import { standOfTotal, totalIn } from '../documents/total-problem';
import { fieldsOf, listOf } from '../shared/records';
import { isolated } from '../shared/text';
import { formatMoney } from './amounts';
import type { InvoicePatch, PatchLine } from './invoice-patch';
import type { QueueItem } from './records';

/** What an invoice comes to here and by its source, and the taxes that its source leaves open. */

export function moneyIn(currency: string, amount: number | null): string {
  return formatMoney(amount, currency === 'EGP' ? 'جنيه' : currency);
}

export function atSource({ source }: QueueItem): string {
  return source === 'excel' ? 'في الملف' : 'في نظامها';
}

/** Both totals, where they differ: here counts what the lines come to, which a finished document may contradict. */
export function differenceText(item: QueueItem): string {
  if (!item.source_total) return '';
  const { total, currency } = item.source_total;
  const [here, there] = [typedTotal(item).own, total].map((sum) => moneyIn(currency, sum));
  return `إجماليها هنا ${here}، و${atSource(item)} ${there}. صلّح سطورها، أو أكّد إن إجماليك هو الصح`;
}

export interface TypedTotal {
  /** In the currency of the source; null while a figure can't be read. */
  own: number | null;
  currency: string;
  stand: ReturnType<typeof standOfTotal>;
}

/** What the invoice's lines come to, with these corrections. */
export function typedTotal(
  { document, source_total, kept_total }: QueueItem,
  patch: Partial<InvoicePatch> = {},
): TypedTotal {
  const currency = source_total?.currency ?? 'EGP';
  const isFigure = ({ quantity, unitPrice }: PatchLine) => quantity > 0 && !Number.isNaN(unitPrice);
  try {
    if (patch.lines?.every(isFigure) === false) throw new Error('bad amount');
    const lines = editedLines(listOf(document?.invoiceLines).map(fieldsOf), { ...patch });
    const built = documentFromSpec({ lines, extraDiscount: document?.extraDiscountAmount });
    const stand = standOfTotal({ source_total, kept_total }, built);
    return { own: totalIn(currency, built), currency, stand };
  } catch {
    return { own: null, currency, stand: 'agrees' };
  }
}

/** By their names in the invoice's own system. */
export function unclearTaxes(lines: readonly DocumentLine[] = []): string[] {
  return [...new Set(lines.flatMap((line) => listOf(fieldsOf(line).unclear_taxes).map(String)))];
}

export function unclearTaxText(names: readonly string[]): string {
  const named = names.map((name) => `«${isolated(name)}»`).join('، ');
  return `مش واضح نوع الضريبة ${named} اللي عليها في أودو. اكتب كودها هناك وزامن تاني، أو صلّح ضرايبها هنا`;
}
