import { openDeviceDrawer } from '../../../navigation/view/device-drawer';
import { pageNeighbours } from '../../../navigation/view/page-neighbours';
import { navigate } from '../../../navigation/view/router';
import { openQuickInvoice } from '../../../quick-invoice/view/composer';
import { html, show } from '../../../shared/view/render';
import './mobile-dock.css';

type Place = [key: string, text: string, go: () => unknown, isThere?: unknown];

/** On a phone the main places stay in reach of the thumb. */
export function install(page: Document): boolean {
  const region = page.getElementById('mobile-dock');
  if (!region) return false;
  const { accounting, remoteToken } = pageNeighbours;
  const places: Place[] = [
    ['queue', 'الطابور', () => navigate('queue')],
    ['new', '+ فاتورة', () => openQuickInvoice()],
    ['accounting', 'المحاسبة', () => navigate('accounting'), accounting],
    ['remote', 'جسر الفلاشة', () => navigate('remote'), remoteToken],
    ['device', 'الإعدادات', openDeviceDrawer],
  ];
  show(
    region,
    html`${places
      .filter(([, , , isThere = true]) => isThere)
      .map(([key, text, go]) => html`<button type="button" data-dock=${key} @click=${go}>${text}</button>`)}`,
  );
  return true;
}
