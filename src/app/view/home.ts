import * as backupBanner from '../../backup/view/backup-banner';
import * as broadcasts from '../../core/account/view/broadcasts';
import * as tokenCard from '../../core/signing-app/view/token-card';
import * as itemCodeNews from '../../item-codes/view/item-code-news';
import * as loginCards from '../../logins/view/login-cards';
import * as portalActivity from '../../portal/view/activity-banner';
import * as readyStrip from '../../portal/view/ready-strip';
import * as modeCard from '../../queue/view/mode-card';
import * as actionBar from './action-bar';
import * as explainer from './explainer';
import * as topBar from './top-bar';

export { expiryMs, formatExpiry } from '../../core/signing-app/certificate-end';
export { tokenView } from '../../core/signing-app/token-view';

interface HomePart {
  /** False when the page has no region for it. */
  install(page: Document): boolean;
}

/** Each paints its own regions of the page and follows the stored records that they show. */
const PARTS: readonly HomePart[] = [
  topBar,
  broadcasts,
  backupBanner,
  portalActivity,
  readyStrip,
  tokenCard,
  modeCard,
  loginCards,
  itemCodeNews,
  explainer,
  actionBar,
];

/** Wires the home view; a page without a token card has none. */
export function install(page: Document): boolean {
  if (!page.getElementById('token-card')) return false;
  for (const part of PARTS) part.install(page);
  return true;
}
