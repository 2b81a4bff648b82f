import { type Fields, listOf } from '../../shared/records';

/** A line's tax rate in percent, and what keeps it from being trusted. */
export function safeTaxRate(line: Fields): { rate: string; problem: string } {
  const net = Number(line.subtotal ?? line.total ?? 0);
  const tax = Number(line.subtotal_tax ?? line.total_tax ?? 0);
  if (!(net > 0)) return { rate: '0', problem: tax > 0 ? 'WOO_ZERO_NET_WITH_TAX' : 'WOO_ZERO_NET_SAFE' };
  if (listOf(line.taxes).length === 0) return { rate: '0', problem: tax > 0 ? 'WOO_TAX_UNCONFIGURED' : '' };
  return { rate: ((tax / net) * 100).toFixed(2), problem: '' };
}
