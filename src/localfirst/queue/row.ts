import { sumsOfTaxes } from '../../documents/line-taxes';
import type { TaxDocument } from '../../documents/tax-document';
import { totalIn } from '../../documents/total-problem';
import { externalCodeOf, itemCodeOf, lacksCode, linesOf } from '../../item-codes/line-codes';
import type { QueueItem, QueueStatus, SourceChange } from '../../queue/records';
import { type Fields, fieldsOf, figureOf, listOf } from '../../shared/records';
import { asText, oneLine } from '../../shared/text';
import { r5 } from '../../tax-engine/cents';
import { otherCharges } from '../../tax-engine/other-charges';
import { type LocalQueueItem, wasRefused } from './records';
import { hasEnded, hasNewsOfSource, totalBefore } from './source-change';

interface LocalRow extends QueueItem {
  warnings: readonly string[];
  /** The total once more, under the name that the account server gives it. */
  total_amount: number | '';
}

/** The row of the invoice table that a local invoice makes. A figure that cannot be read counts as nothing. */
export function toUiQueueItem(item: LocalQueueItem): LocalRow {
  const document = fieldsOf(item.document);
  const lines = linesOf(document).map(lineOf);
  const total = totalOf(document, lines);
  const currency = currencyOf(document);
  const codes = linesOf(document).filter(lacksCode).map(externalCodeOf);
  const sum = (name: 'net' | 'vat' | 'table_tax' | 'withheld') =>
    lines.reduce((amount, line) => amount + (line[name] ?? 0), 0);
  const detail = item.document && {
    currency,
    lines,
    ...amountsOf(
      { net: sum('net'), vat: sum('vat'), schedule: sum('table_tax'), withheld: sum('withheld') },
      total || 0,
    ),
  };
  return {
    id: item.id,
    internal_id: item.internal_id,
    status: statusOf(item),
    doc_kind: item.doc_kind,
    ...(item.client && { client: item.client }),
    problems: item.problems,
    recalled: item.recalled,
    restored: item.is_restored,
    warnings: item.warnings,
    source_total: item.source_total,
    kept_total: item.kept_total,
    source_change: changeOf(item),
    awaits_copy: item.awaits_copy,
    copied_as: item.copied_as,
    unmapped_codes: [...new Set([...codes, oneLine(asText(item.pending_item_code))])].filter(Boolean),
    eta_uuid: item.uuid,
    error_text: item.error_text ?? '',
    buyer_name: asText(fieldsOf(document.receiver).name),
    total,
    total_amount: total,
    currency,
    seq: item.seq ?? 0,
    detail,
    issued_at: asText(document.dateTimeIssued),
    document: item.document as Partial<TaxDocument> | null,
    source: item.source || 'local',
    referred: item.referred,
  };
}

function changeOf(item: LocalQueueItem): SourceChange | undefined {
  const { source_change } = item;
  if (!source_change || !hasNewsOfSource(item)) return undefined;
  const { total, currency, isCancelled, content } = source_change;
  const present = content?.document ?? (item.awaits_copy && item.source_document);
  const document = present as Partial<TaxDocument> | undefined;
  const { total: said } = totalBefore(item, source_change);
  // Its owner may have taken off already what was given back last.
  const own = hasEnded(source_change) ? totalIn(currency, item.document) : null;
  const before = Math.min(said, own ?? said);
  return { before, total, currency, ...(isCancelled && { isCancelled }), ...(document && { document }) };
}

/** What the portal or the run refused is no refusal of the owner: he may mend it and have it entered again. */
export function statusOf(item: LocalQueueItem): QueueStatus {
  if (wasRefused(item)) return item.uuid ? 'invalid' : 'failed';
  return item.status === 'review' ? 'queued_review' : item.status;
}

type Line = ReturnType<typeof lineOf>;

function lineOf(line: Fields) {
  const unit = fieldsOf(line.unitValue);
  const quantity = figureOf(line.quantity) ?? 1;
  const prices = [unit.amountEGP ?? unit.amountSold, line.unitPriceEgp, line.sold, line.unit_price];
  const unit_price = figureOf(prices.find(Boolean)) ?? 0;
  const net = r5(figureOf(line.netTotal ?? quantity * unit_price) ?? 0);
  const taxes = listOf(line.taxableItems ?? line.taxes).map((given) => {
    const tax = fieldsOf(given);
    return { ...tax, taxType: asText(tax.taxType) || 'T1', amount: taxAmount(tax, net) };
  });
  const { vat, schedule, withheld, fee } = sumsOfTaxes(taxes);
  const total = figureOf(line.total) ?? net + vat + schedule + fee - withheld;
  return {
    description: asText(line.description) || '—',
    item_code: itemCodeOf(line),
    quantity,
    unit_price,
    vat_rate: rateOf(taxes.filter(({ taxType }) => taxType === 'T1')),
    ...amountsOf({ net, vat, schedule, withheld }, total),
  };
}

function rateOf(taxes: readonly Fields[]): number | null {
  return taxes.map(({ rate }) => figureOf(rate)).find((rate) => rate !== null) ?? null;
}

/** With fees and discounts after tax as what else is in the total; most invoices have neither these nor table tax. */
function amountsOf(
  { net, vat, schedule, withheld }: { net: number; vat: number; schedule: number; withheld: number },
  total: number,
) {
  const other = otherCharges({
    ...{ netAmount: net, vatAmount: vat, scheduleTax: schedule, whtAmount: withheld },
    totalAmount: total,
  });
  return {
    net: r5(net),
    vat: r5(vat),
    ...(schedule !== 0 && { table_tax: r5(schedule) }),
    ...(withheld !== 0 && { withheld: r5(withheld) }),
    ...(other !== 0 && { other }),
    total: r5(total),
  };
}

function taxAmount({ amount, rate }: Fields, net: number): number {
  return figureOf(amount) ?? (net * (figureOf(rate) ?? 0)) / 100;
}

function totalOf({ totalAmount }: Fields, lines: readonly Line[]): number | '' {
  const stated = figureOf(totalAmount);
  if (stated !== null) return stated;
  return lines.length > 0 ? r5(lines.reduce((sum, line) => sum + line.total, 0)) : '';
}

function currencyOf(document: Fields): string {
  const [first = {}] = linesOf(document);
  const { currencySold } = fieldsOf(first.unitValue);
  return asText(document.currency) || asText(currencySold) || asText(first.currency) || 'EGP';
}
