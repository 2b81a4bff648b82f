import { STORE_LINKS } from '../../../shared/settings';
import { OS_DOWNLOADS } from '../../cockpit/downloads';
import * as cockpitBar from './cockpit-bar';
import * as commandPalette from './command-palette';
import * as composer from './composer';
import * as mobileDock from './mobile-dock';
import * as shortcuts from './shortcuts';
import * as updateBanner from './update-banner';
import * as whatsNew from './whats-new';

export { detectRuntimeOs } from '../../../shared/view/host-os';
export { openCommandPalette } from './command-palette';
export { cloneFromQueueItem, openQuickInvoice } from './composer';
export { openDeviceDrawer } from './device-drawer';
export { generateNextInvoiceNumber } from './known-invoices';
export {
  printTaxInvoice,
  printTaxInvoice as printQueueItem,
  shareInvoiceWhatsApp,
  shareInvoiceWhatsApp as shareQueueWhatsApp,
} from './print-preview';
export { OS_DOWNLOADS, STORE_LINKS };

/** The quick ways through the page: a new invoice, any command, and what signing needs. */
export function install(page: Document): boolean {
  if (!page.getElementById('queue-view')) return false;
  for (const part of [composer, commandPalette, whatsNew, cockpitBar, mobileDock, updateBanner, shortcuts])
    part.install(page);
  page.body.classList.add('qvn-cockpit-ready');
  return true;
}
