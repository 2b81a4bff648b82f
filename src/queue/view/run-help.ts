import { openDeviceDrawer } from '../../navigation/view/device-drawer';
import { pageNeighbours } from '../../navigation/view/page-neighbours';
import { open } from '../../navigation/view/router';
import { BUTTONS, type ShownObstacle } from '../../portal/view/ready-strip';
import { askForSites } from '../../shared/own-sites';
import { ACCOUNT_PAGES } from '../../shared/settings';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import { send } from '../../shared/view/send';
import type { RunRecord } from '../../submissions/records';

const POINT_OF_SALE = button('اكتب السيريال', () => {
  open('settings');
  document.getElementById('cx-pos-serial')?.focus();
});
const AUTO_LOGIN = button('راجع الدخول التلقائي', () => {
  openDeviceDrawer();
  document.getElementById('portal-login-card')?.scrollIntoView();
});

const OWN_SITES = button('اسمح بالمواقع', async () => {
  if (await askForSites()) await send('run-now');
});

const WORK_ON_OFFER = button('هات شغل جهازك التاني', () => pageNeighbours.backup?.bringLeft());

/** Where a stop names another place than this card, its button leads there. */
const PLACES = new Map<string | undefined, TemplateResult>([
  ['POS_NOT_CONFIGURED', POINT_OF_SALE],
  ['RECEIPT_CHAIN_REFUSED', POINT_OF_SALE],
  ['HOST_NOT_INSTALLED', BUTTONS['install-app']()],
  ['HOST_TOO_OLD', BUTTONS['install-app']()],
  ['HOST_SILENT', BUTTONS['install-app']()],
  ['SITES_FORBIDDEN', OWN_SITES],
  ['WORK_ON_OFFER', WORK_ON_OFFER],
  ['WORK_UNREAD', WORK_ON_OFFER],
  ['AUTO_LOGIN_FAILED', AUTO_LOGIN],
  ['AUTO_LOGIN_NO_PERM', AUTO_LOGIN],
  [
    'ISSUER_NOT_BOUND',
    html`<a class="button primary" href=${ACCOUNT_PAGES.suite} target="_blank" rel="noopener">افتح صفحة الحساب</a>`,
  ],
]);

const STOPPED: readonly RunRecord['phase'][] = ['blocked', 'waiting_login', 'waiting_token', 'updating'];

/** The button for what the run waits for, whatever else is in the way. */
export function runHelp({ phase, code }: RunRecord, obstacle: ShownObstacle | null) {
  const place = PLACES.get(code);
  if (place && STOPPED.includes(phase)) return place;
  if (phase === 'waiting_login' && obstacle) return BUTTONS['open-portal']();
  if (phase === 'waiting_token' && obstacle && obstacle.help !== 'open-portal') return obstacle.button;
  return nothing;
}

function button(text: string, press: () => unknown): TemplateResult {
  return html`<button type="button" class="primary" @click=${press}>${text}</button>`;
}
