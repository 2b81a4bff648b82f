import type { TaxEntry } from '../../documents/line-taxes';
import { vatRateOf, vatSubtype } from '../../documents/vat-rate';
import { type Fields, isFields, listOf, numberOf } from '../../shared/records';
import { asText } from '../../shared/text';

/** Lines name their taxes by id. Gives them the taxes themselves, in place of a group those that it stands for. */
export async function withTaxes(
  lines: readonly Fields[],
  read: (ids: readonly unknown[]) => Promise<Fields[]>,
): Promise<Fields[]> {
  const given = await read([...new Set(lines.flatMap((line) => listOf(line.tax_ids)))]);
  const grouped = await read(given.flatMap(({ children_tax_ids }) => listOf(children_tax_ids)));
  const known = new Map([...given, ...grouped].map((tax) => [tax.id, tax]));
  const named = (id: unknown): unknown[] => {
    const tax = known.get(id) ?? id;
    return isFields(tax) && tax.amount_type === 'group' ? listOf(tax.children_tax_ids).flatMap(named) : [tax];
  };
  return lines.map((line) =>
    'tax_ids' in line ? { ...line, tax_ids: listOf(line.tax_ids).flatMap(named) } : line,
  );
}

/** Null when a tax of the line is none that an invoice can carry, or may be one of several. */
export function taxesOf(line: Fields): TaxEntry[] | null {
  const net = numberOf(line.price_subtotal);
  if (net === 0) return [];
  const taxes = listOf(line.tax_ids);
  if (taxes.length > 0 && taxes.every(isFields)) {
    const entries = taxes.map(entryOf);
    return entries.every((entry) => entry !== null) ? entries.filter(({ rate }) => Number(rate) > 0) : null;
  }
  if ('tax_rates' in line) {
    const [first] = listOf(line.tax_rates);
    return Number(first) > 0 ? [vat(Number(first))] : [];
  }
  const total = numberOf(line.price_total);
  if (net === null || total === null) return null;
  const rate = vatRateOf(Math.abs(net), Math.abs(total) - Math.abs(net));
  if (rate === 0) return [];
  return rate !== null && isVatAlone(rate) ? [vat(rate)] : null;
}

/** The type of a tax is the first part of the tax authority's code for it: "t1_v009", "t2_tbl01". */
function entryOf({ amount, amount_type, l10n_eg_eta_code }: Fields): TaxEntry | null {
  const rate = numberOf(amount);
  if (rate === null || rate < 0 || amount_type !== 'percent') return null;
  const [type] = asText(l10n_eg_eta_code || '').split('_');
  if (type === 't2') return { taxType: 'T2', subType: 'Tbl01', rate: asText(rate) };
  return type === 't1' || (!type && isVatAlone(rate)) ? vat(rate) : null;
}

/** Table tax has a rate of 5 %, too. */
function isVatAlone(rate: number): boolean {
  return rate === 14 || rate === 0;
}

function vat(rate: number): TaxEntry {
  return { taxType: 'T1', subType: vatSubtype(rate), rate: asText(rate) };
}
