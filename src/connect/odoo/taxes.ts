import { isValidTaxSubtype } from '../../documents/codes/taxes';
import { type TaxEntry, tableTaxOf, WITHHOLDING_TAX } from '../../documents/line-taxes';
import { vatRateOf, vatSubtype } from '../../documents/vat-rate';
import { withholdingSubtype } from '../../documents/withholding';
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

interface ReadTaxes {
  taxes: TaxEntry[];
  /** The names of those that may be one of several, or none that an invoice can carry. */
  unclear: string[];
}

/** Null when the line's taxes can't be read, nor told by its totals. */
export function taxesOf(line: Fields): ReadTaxes | null {
  const net = numberOf(line.price_subtotal);
  if (net === 0) return { taxes: [], unclear: [] };
  const given = listOf(line.tax_ids);
  if (given.length > 0 && given.every(isFields)) {
    const read = given.filter(({ amount }) => amount !== 0).map((tax) => entryOf(tax) ?? asText(tax.name));
    return {
      taxes: read.filter((entry) => typeof entry !== 'string'),
      unclear: read.filter((entry) => typeof entry === 'string'),
    };
  }
  const rate = 'tax_rates' in line ? Number(listOf(line.tax_rates)[0]) || 0 : rateByTotals(line);
  return rate === null ? null : { taxes: rate > 0 ? [vat(rate)] : [], unclear: [] };
}

function rateByTotals({ price_subtotal, price_total }: Fields): number | null {
  const [net, total] = [numberOf(price_subtotal), numberOf(price_total)];
  if (net === null || total === null) return null;
  const rate = vatRateOf(Math.abs(net), Math.abs(total) - Math.abs(net));
  return rate !== null && isVatAlone(rate) ? rate : null;
}

/** The tax authority's code for a tax has its type and subtype: "t1_v009", "t2_tbl01", "t4_w004". */
function entryOf({ amount, amount_type, l10n_eg_eta_code }: Fields): TaxEntry | null {
  const rate = numberOf(amount);
  if (rate === null || amount_type !== 'percent') return null;
  const [type = '', subType = ''] = asText(l10n_eg_eta_code || '').split('_');
  // What is withheld is taken off.
  if (type === 't4' || (!type && rate < 0)) return withheld(Math.abs(rate), subType.toUpperCase());
  if (rate < 0) return null;
  if (type === 't2') return tableTaxOf(asText(rate)) ?? null;
  return type === 't1' || (!type && isVatAlone(rate)) ? vat(rate) : null;
}

function withheld(rate: number, code: string): TaxEntry | null {
  const subType = code || withholdingSubtype(rate);
  const isKnown = isValidTaxSubtype(WITHHOLDING_TAX, subType);
  return isKnown ? { taxType: WITHHOLDING_TAX, subType: subType!, rate: asText(rate) } : null;
}

/** Table tax has a rate of 5 %, too. */
function isVatAlone(rate: number): boolean {
  return rate === 14 || rate === 0;
}

function vat(rate: number): TaxEntry {
  return { taxType: 'T1', subType: vatSubtype(rate), rate: asText(rate) };
}
