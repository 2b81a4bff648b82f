import type { ConnectorCredentials } from '../../localfirst/connector-secrets';
import { normalizeItemKey } from '../../localfirst/queue/item-identity';
import { asText } from '../../shared/text';
import type { ConnectionRow } from '../connections/records';
import type { ConnectedSystem, Destination, Probe, SystemAccess } from '../pull/connected-system';
import type { PulledItem } from '../pull/pulled-item';
import { pollFeed } from './poll-feed';

export const feed: ConnectedSystem = {
  source: 'feed',
  pollFailure: 'FEED_POLL_FAILED',
  choices: ['since'],
  missingKeys: () => '',
  summaryOf: ({ url, since }, _, { token }) => ({ url, has_token: Boolean(token), since: asText(since) }),
  placeOf: ({ pathname }) => pathname,
  probe,
  pull,
};

async function probe({ url, credentials }: SystemAccess): Promise<Probe> {
  const answer = await pollFeed({ url, token: credentials.token });
  return answer.ok ? { ok: true, info: { items: answer.items.length } } : answer;
}

async function pull(
  { id, url, cursor, summary }: ConnectionRow,
  { token }: ConnectorCredentials,
  { take }: Destination,
) {
  const answer = await pollFeed({ url, token }, { since: cursor || summary.since });
  if (!answer.ok) return answer;
  await take(await Promise.all(answer.items.map((item) => ofFeed(id, item))));
  return { ok: true as const, cursor: answer.cursor ?? cursor };
}

/** A feed names its invoices itself. Those of the first one have always kept their plain names. */
async function ofFeed(id: string, item: PulledItem): Promise<PulledItem> {
  return id === 'loc-json_local' ? item : { ...item, id: await normalizeItemKey(`feed:${id}:${item.id}`) };
}
