import { linesOf } from '../../item-codes/line-codes';
import type { ConnectorCredentials } from '../../localfirst/connector-secrets';
import { completeDocument, isoTime } from '../../localfirst/document/complete-document';
import { saidTotal } from '../../localfirst/document/said-total';
import { normalizeItemKey } from '../../localfirst/queue/item-identity';
import { freshItem } from '../../localfirst/queue/records';
import { TOTALS_DO_NOT_ADD_UP } from '../../queue/status';
import { contentHashOf } from '../../shared/content-hash';
import { fieldsOf } from '../../shared/records';
import { asText } from '../../shared/text';
import type { ConnectionRow } from '../connections/records';
import type { ConnectedSystem, Destination, Probe, SystemAccess } from '../pull/connected-system';
import type { PulledItem } from '../pull/pulled-item';
import { cairoDay } from '../upload/columns/dates';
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
  const name = nameOf(item);
  const complete = completeDocument({ ...item.document }, {});
  // Figures that contradict each other say no total, and the queue holds them for that.
  const isClear = !complete.problems.includes(TOTALS_DO_NOT_ADD_UP);
  const source_total = isClear && saidTotal(freshItem({ ...item }), complete.document, complete.problems);
  return {
    ...item,
    id: id === 'loc-json_local' ? name : await normalizeItemKey(`feed:${id}:${name}`),
    recallable: true,
    sale_hash: await saleHashOf(item),
    // What changes once it has left shows in nothing else.
    ...(source_total && { source_total }),
  };
}

/** Its program may date an invoice anew with each answer, or add notes of its own. */
function saleHashOf({ internal_id, doc_kind, document }: PulledItem): Promise<string> {
  const parts = PARTS.map((name) => fieldsOf(document)[name]);
  return contentHashOf([internal_id, doc_kind, linesOf(document), ...parts]);
}

/** What the tax authority takes of an invoice or a receipt, beside its lines and its time. */
const PARTS = [
  ...['issuer', 'receiver', 'buyer', 'documentType', 'taxpayerActivityCode', 'serviceDeliveryDate'],
  ...['references', 'purchaseOrderReference', 'purchaseOrderDescription', 'salesOrderReference'],
  ...['salesOrderDescription', 'proformaInvoiceNumber', 'payment', 'delivery', 'paymentMethod'],
  ...['headerExtra', 'extraDiscount', 'extraDiscountAmount', 'totalAmount'],
];

/** Older versions knew such invoices by their numbers alone. What they took in of a later month is known by its content. */
const LAST_BY_NUMBER = '2026-12';

/** Many feeds give no ids but the numbers, which may begin anew each January or each month. */
function nameOf({ id, internal_id, document }: PulledItem): string {
  const issuedAt = isoTime(document.dateTimeIssued);
  const month = id === internal_id && issuedAt ? cairoDay(issuedAt).slice(0, 7) : '';
  return month > LAST_BY_NUMBER ? `${id}/${month}` : id;
}
