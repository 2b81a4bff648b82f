/** The connector of a local JSON feed as other scripts use it. */
export { requestHostPermission } from '../pull/address';
export { pollFeed } from './poll-feed';
