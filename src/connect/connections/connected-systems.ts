import { feed } from '../feed/feed';
import { odoo } from '../odoo/odoo';
import type { ConnectedSystem } from '../pull/connected-system';
import { woocommerce } from '../woocommerce/woocommerce';
import type { ConnectionKind } from './records';

/** The systems that this device reads itself, in the order in which they are offered. */
export const CONNECTED_SYSTEMS: Readonly<Record<ConnectionKind, ConnectedSystem>> = {
  odoo,
  woocommerce,
  json_local: feed,
};

export const CONNECTED_KINDS = Object.keys(CONNECTED_SYSTEMS) as readonly ConnectionKind[];

/** Also by the name that its invoices have for it. */
export function kindNamed(name: string): ConnectionKind | undefined {
  return CONNECTED_KINDS.find((kind) => kind === name || CONNECTED_SYSTEMS[kind].source === name);
}
