/** What all connectors pull with, as other scripts use it. */

import { checkReplayContent, normalizeItemKey } from '../../localfirst/queue/item-identity';
import { contentHashOf } from '../../shared/content-hash';
import { readXlsx } from '../reader/container';
import { httpsOnly } from './address';
import { odooCollect } from './odoo-paging';
import { type PollDependencies, reviewPoll } from './review-poll';
import { wooPass } from './woo-paging';

export { POLL_ALARM_NAME, POLL_INTERVAL_MINUTES } from '../../localfirst/queue/poll-alarm';
export { crc32 } from '../../shared/crc32';
export { walkZip } from '../reader/zip';
export { odooNextSecond, odooSecond } from './odoo-paging';
export { CONNECT_BETA_REVIEW_ONLY, POLL_LEASE_S } from './review-poll';
export { checkReplayContent, contentHashOf, httpsOnly, normalizeItemKey, odooCollect, readXlsx, wooPass };

/** The helpers with a poll that asks the company's own fence. */
export function bind(dependencies: Partial<PollDependencies> = {}) {
  return {
    poll: reviewPoll(dependencies),
    httpsOnly,
    odooCollect,
    wooPass,
    readXlsx,
    normalizeItemKey,
    checkReplayContent,
    contentHashOf,
  };
}
