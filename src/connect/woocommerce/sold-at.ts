import type { Fields } from '../../shared/records';
import { asText } from '../../shared/text';

/** Any note on an order, years later too, counts as a change of it. */
const DATES = ['date_completed', 'date_paid', 'date_created', 'date_modified'];

/** When an order was sold, in the shop's own time or in UTC. */
export function soldAt(order: Fields, isSoldWhenPaid = false, zone: '' | '_gmt' = ''): string {
  // What is paid for on delivery counts from its order on: the shop calls it paid when it is completed.
  const first = !isSoldWhenPaid
    ? 'date_completed'
    : order.payment_method === 'cod'
      ? 'date_created'
      : 'date_paid';
  const dates = DATES.slice(DATES.indexOf(first));
  return dates.map((name) => asText(order[name + zone])).find(Boolean) ?? '';
}
