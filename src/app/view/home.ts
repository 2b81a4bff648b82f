import * as actionBar from './action-bar';
import * as explainer from './explainer';
import * as portalActivity from './portal-activity-banner';
import * as topBar from './top-bar';

interface HomePart {
  /** False when the page has no region for it. */
  install(page: Document): boolean;
}

/** Each paints its own regions of the page and follows the stored records that they show. */
const PARTS: readonly HomePart[] = [topBar, portalActivity, explainer, actionBar];

/** Wires the home view; a page without a token card has none. */
export function install(page: Document): boolean {
  if (!page.getElementById('token-card')) return false;
  for (const part of PARTS) part.install(page);
  return true;
}
