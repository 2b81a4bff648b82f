import type { TaxEntry } from '../../documents/line-taxes';
import type { ProblemCode } from '../../documents/problem-codes';
import { vatSubtype } from '../../documents/vat-rate';
import { type Fields, listOf } from '../../shared/records';

/** A line's tax rate in percent, and what keeps it from being trusted. */
export function safeTaxRate(line: Fields): { rate: string; problem: ProblemCode | '' } {
  const net = Number(line.subtotal ?? line.total ?? 0);
  const tax = Number(line.subtotal_tax ?? line.total_tax ?? 0);
  if (!(net > 0)) return { rate: '0', problem: tax > 0 ? 'WOO_ZERO_NET_WITH_TAX' : 'WOO_ZERO_NET_SAFE' };
  if (listOf(line.taxes).length === 0) return { rate: '0', problem: tax > 0 ? 'WOO_TAX_UNCONFIGURED' : '' };
  return { rate: ((tax / net) * 100).toFixed(2), problem: '' };
}

/** As a line declares it. */
export function vatOf(rate: number | null): TaxEntry[] {
  return rate ? [{ taxType: 'T1', subType: vatSubtype(rate), rate: String(rate) }] : [];
}
