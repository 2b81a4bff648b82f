import type { ConnectorCredentials } from '../../localfirst/connector-secrets';
import { contentHashOf } from '../../localfirst/queue/item-identity';
import { asText } from '../../shared/text';
import type { ConnectionRow } from '../connections/records';
import type { ConnectedSystem, Destination, Probe, SystemAccess } from '../pull/connected-system';
import type { PulledItem } from '../pull/pulled-item';
import { isBefore, withoutOwnCodes } from '../pull/wanted';
import { pullOrdersPage } from './orders';
import { pullOrders } from './pull-orders';

export const woocommerce: ConnectedSystem = {
  source: 'woo',
  pollFailure: 'WOO_POLL_FAILED',
  choices: ['since', 'status'],
  missingKeys: ({ consumerKey, consumerSecret }) =>
    consumerKey && consumerSecret ? '' : 'WOO_CREDENTIALS_REQUIRED',
  summaryOf: ({ url, status, sku_codes, since }, _, { consumerKey, consumerSecret }) => ({
    store_url: url,
    keys_received: Boolean(consumerKey && consumerSecret),
    status: asText(status) || 'completed',
    sku_codes: sku_codes !== false,
    since: asText(since),
  }),
  // It is asked at the host's root, whatever else its address names.
  placeOf: () => '',
  probe,
  pull,
};

async function probe({ url, summary, credentials }: SystemAccess): Promise<Probe> {
  const { consumerKey, consumerSecret } = credentials;
  const config = { url, consumerKey, consumerSecret, status: summary.status };
  const page = await pullOrdersPage(config, { perPage: 5 });
  return page.ok ? { ok: true, info: {} } : page;
}

async function pull(
  { id, url, cursor, cursor_page, summary }: ConnectionRow,
  { consumerKey, consumerSecret }: ConnectorCredentials,
  { take, invoiced }: Destination,
) {
  const { status, sku_codes, since } = summary;
  return pullOrders(
    { url, consumerKey, consumerSecret, status: `${status || 'completed'},refunded`, connId: id },
    {
      cursor: cursor || since,
      cursorPage: cursor_page,
      // The shop's own time, by which its owner reckons his days. Before it is completed an order is paid.
      wants: ({ date_completed, date_paid, date_created }) =>
        !isBefore(since, asText(date_completed) || asText(date_paid) || asText(date_created)),
      invoiced,
      take: async (items) =>
        take(
          await Promise.all((sku_codes === false ? items.map(withoutOwnCodes) : items).map(withLastingHash)),
        ),
    },
  );
}

/** A shop dates an order anew with every note on it. That alone must not replace what the owner has edited. */
async function withLastingHash(item: PulledItem): Promise<PulledItem> {
  const { document, problems = [] } = item;
  const content = { ...document, dateTimeIssued: undefined, ...(problems.length > 0 && { problems }) };
  return { ...item, content_hash: await contentHashOf(content) };
}
