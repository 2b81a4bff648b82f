/*
 * Installs the cockpit's parts on a page that shows the queue, and gathers functions of several
 * modules under one import. `printTaxInvoice` and `shareInvoiceWhatsApp` are each exported under a
 * second name too, for the same function.
 */
import { OS_DOWNLOADS } from '../../../core/signing-app/downloads';
import * as composer from '../../../quick-invoice/view/composer';
import { STORE_LINKS } from '../../../shared/settings';
import * as cockpitBar from './cockpit-bar';
import * as commandPalette from './command-palette';
import * as mobileDock from './mobile-dock';
import * as shortcuts from './shortcuts';
import * as updateBanner from './update-banner';
import * as whatsNew from './whats-new';

export { openDeviceDrawer } from '../../../navigation/view/device-drawer';
export {
  cloneFromQueueItem,
  creditQueueItem,
  openQuickInvoice,
  replaceQueueItem,
} from '../../../quick-invoice/view/composer';
export { generateNextInvoiceNumber } from '../../../quick-invoice/view/known-invoices';
export {
  printTaxInvoice,
  printTaxInvoice as printQueueItem,
  shareInvoiceWhatsApp,
  shareInvoiceWhatsApp as shareQueueWhatsApp,
} from '../../../quick-invoice/view/print-preview';
export { detectRuntimeOs } from '../../../shared/view/host-os';
export { openCommandPalette } from './command-palette';
export { OS_DOWNLOADS, STORE_LINKS };

/** The quick ways through the page: a new invoice, any command, and what signing needs. */
export function install(page: Document): boolean {
  if (!page.getElementById('queue-view')) return false;
  // The parts' results are not looked at, so one that returns false doesn't keep the next from
  // being installed. One that throws ends the loop.
  for (const part of [composer, commandPalette, whatsNew, cockpitBar, mobileDock, updateBanner, shortcuts])
    part.install(page);
  // Set last, so the class appears only after every part's `install` has returned.
  page.body.classList.add('qvn-cockpit-ready');
  return true;
}
