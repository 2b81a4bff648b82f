/*
 * Fills the dock region with a row of buttons that lead to the main places. follow hands over the
 * account record, and the row is built again from it, because the record decides whether the
 * second button starts an invoice or opens the upload.
 */
import { isCustomerLocalAccount, KEY_ACCOUNT } from '../../../core/account/account-record';
import { openDeviceDrawer } from '../../../navigation/view/device-drawer';
import { pageNeighbours } from '../../../navigation/view/page-neighbours';
import { navigate, open } from '../../../navigation/view/router';
import { openQuickInvoice } from '../../../quick-invoice/view/composer';
import { follow } from '../../../shared/view/follow';
import { html, show } from '../../../shared/view/render';
import './mobile-dock.css';

type Place = [key: string, text: string, go: () => unknown, isThere?: unknown];

/** On a phone the main places stay in reach of the thumb. */
export function install(page: Document): boolean {
  const region = page.getElementById('mobile-dock');
  if (!region) return false;
  const { accounting, remoteToken } = pageNeighbours;
  // Both forms of the second place keep the key 'new', so data-dock stays the same when the
  // account changes.
  const places = (writes: boolean): Place[] => [
    ['queue', 'الطابور', () => navigate('queue')],
    writes ? ['new', '+ فاتورة', () => openQuickInvoice()] : ['new', '+ ملف', () => open('upload')],
    ['accounting', 'المحاسبة', () => navigate('accounting'), accounting],
    ['remote', 'عن بُعد', () => navigate('remote'), remoteToken],
    ['device', 'الدخول', openDeviceDrawer],
  ];
  // The neighbours were read once above; after that only the account record changes the row.
  follow([KEY_ACCOUNT], (records) =>
    show(
      region,
      html`${places(isCustomerLocalAccount(records[KEY_ACCOUNT]))
        .filter(([, , , isThere = true]) => isThere)
        .map(
          ([key, text, go]) => html`<button type="button" data-dock=${key} @click=${go}>${text}</button>`,
        )}`,
    ),
  );
  return true;
}
