import type { ConnectorCredentials } from '../../localfirst/connector-secrets';
import { TOTALS_DO_NOT_ADD_UP } from '../../queue/status';
import { contentHashOf } from '../../shared/content-hash';
import { asText } from '../../shared/text';
import type { ConnectionRow } from '../connections/records';
import type { ConnectedSystem, Destination, Probe, SystemAccess } from '../pull/connected-system';
import { ownAmong } from '../pull/own-among';
import type { PulledItem } from '../pull/pulled-item';
import { contentToHash, documentOf, isBefore, withoutOwnCodes } from '../pull/wanted';
import { keyStart, type PulledOrder } from './map-order';
import { orderStates } from './order-states';
import { pullOrdersPage } from './orders';
import { CANCELLED, pullOrders } from './pull-orders';
import { soldAt } from './sold-at';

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

/** Such an order is being corrected or came to nothing, as one that is gone. Shops have further states of their own. */
const NOT_SOLD = ['', 'pending', 'on-hold', 'cancelled', 'failed'];

async function pull(
  { id, url, cursor, cursor_page, summary }: ConnectionRow,
  { consumerKey, consumerSecret }: ConnectorCredentials,
  { take, invoiced, atStake, outdated, noteRead, withdraw, restore }: Destination,
) {
  const { sku_codes, since } = summary;
  const status = asText(summary.status) || 'completed';
  const isSoldWhenPaid = status === 'processing';
  // One may be completed before it is ever seen in processing; a download always is.
  const sold = [status, ...(isSoldWhenPaid ? ['completed'] : []), 'refunded'];
  const shop = { url, consumerKey, consumerSecret };
  const waiting = ownAmong(atStake(false), keyStart(id));
  // Before the reading, which then brings whatever has changed of those that stand again.
  const states = await orderStates(shop, [...waiting.keys()]);
  const inState = (wanted: readonly string[]) =>
    [...waiting].filter(([order]) => wanted.includes(states.get(order) ?? 'unknown')).map(([, item]) => item);

  await withdraw(inState(NOT_SOLD.filter((state) => !sold.includes(state))));
  const again = ownAmong(outdated(), keyStart(id));
  const reached = await pullOrders(
    // One may be cancelled after it was invoiced, such as a parcel that nobody took.
    { ...shop, status: [...sold, CANCELLED].join(), isSoldWhenPaid, connId: id },
    {
      cursor: cursor || since,
      cursorPage: cursor_page,
      again: [...again.keys()],
      noteRead: (orders) => noteRead(orders.map((order) => again.get(order)!)),
      // The shop's own time, by which its owner reckons his days.
      wants: (order) => !isBefore(since, soldAt(order, isSoldWhenPaid)),
      invoiced,
      async take(items) {
        const coded = sku_codes === false ? items.map(withoutOwnCodes) : items;
        await take(await Promise.all(coded.map(withLastingHash)));
      },
    },
  );
  if (reached.ok && !reached.more) await restore(inState(sold));
  return reached;
}

/**
 * A shop dates an order anew with every note on it. That alone must not replace what the owner has edited, nor must a
 * total that only it gives: the queue follows that by itself.
 */
async function withLastingHash({ former, ...item }: PulledOrder): Promise<PulledItem> {
  const hashOf = ({ receiver, problems = [] }: Partial<PulledOrder['former']>) =>
    contentHashOf({
      ...contentToHash(item),
      receiver,
      dateTimeIssued: undefined,
      ...(problems.length > 0 && { problems }),
    });
  const { receiver } = documentOf(item);
  const problems = item.problems?.filter((code) => code !== TOTALS_DO_NOT_ADD_UP);
  return {
    ...item,
    content_hash: await hashOf({ receiver, problems }),
    former_hashes: [await hashOf(former), await hashOf({ receiver, problems: [TOTALS_DO_NOT_ADD_UP] })],
  };
}
