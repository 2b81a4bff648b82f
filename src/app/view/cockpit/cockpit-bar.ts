/*
 * Paints the bar's buttons and chips, and repaints it whole whenever something they show may have
 * changed. Three sources lead to `paint`: the stored account and pairing records, the detection of
 * the operating system, and the state on the token card. `writes` and `remote` carry the records'
 * part from one paint to the next; the rest is read during the paint.
 */
import { isCustomerLocalAccount, KEY_ACCOUNT } from '../../../core/account/account-record';
import { OS_DOWNLOADS } from '../../../core/signing-app/downloads';
import { openDeviceDrawer } from '../../../navigation/view/device-drawer';
import { pageNeighbours } from '../../../navigation/view/page-neighbours';
import { navigate, open } from '../../../navigation/view/router';
import { openQuickInvoice } from '../../../quick-invoice/view/composer';
import { remoteChip } from '../../../remote-token/chip';
import { KEY_RT_CLIENT_PAIR } from '../../../remote-token/records';
import { follow } from '../../../shared/view/follow';
import { detectRuntimeOs, hostOs, isInPhoneApp } from '../../../shared/view/host-os';
import { icon } from '../../../shared/view/icon';
import { html, nothing, show } from '../../../shared/view/render';
import { deviceChip } from '../../cockpit/device-chip';
import './cockpit-bar.css';

/** The quick ways to a new invoice, and to what signing needs. */
export function install(page: Document): boolean {
  const region = page.getElementById('qvn-cockpit-bar');
  if (!region) return false;
  // The card may be absent; `deviceChip` then gets no state and falls back to its set-up text.
  const token = page.getElementById('token-card');
  /** Other accounts get their invoices from the owner's systems and files only. */
  let writes = false;
  // Detection may finish and paint before the records arrive, so the chip needs a value from the
  // start.
  let remote = remoteChip(null);
  const paint = () => {
    const write = writes
      ? html`<button type="button" id="qvn-open-quick-inv" aria-keyshortcuts="n" @click=${() => openQuickInvoice()}>
          + إصدار وتوقيع فاتورة فورية (أو نسخ سابقة)
        </button>`
      : nothing;
    // Files and tokens are a computer's.
    if (isInPhoneApp()) return show(region, html`${write}`);
    // Read at each paint, so that the one after detection can show another system's name.
    const { text, tone } = deviceChip(token?.dataset.state, OS_DOWNLOADS[hostOs()].name);
    show(
      region,
      html`<div class="row">
          ${write}
          <button type="button" class=${writes ? 'quiet' : nothing} @click=${() => open('upload')}>رفع شيت Excel / CSV</button>
        </div>
        <div class="row">
          ${
            pageNeighbours.remoteToken
              ? html`<button type="button" id="qvn-open-remote-pill" class="chip" data-tone=${remote.tone} @click=${() => navigate('remote')}>
                  ${icon('share')}${remote.text}
                </button>`
              : nothing
          }
          <button type="button" id="qvn-chip-device" class="chip" data-tone=${tone ?? nothing} @click=${openDeviceDrawer}>
            ${icon('usb')}${text}
          </button>
        </div>`,
    );
  };
  follow([KEY_ACCOUNT, KEY_RT_CLIENT_PAIR], (records) => {
    // Both values have to be set before `paint`, which reads them from here.
    writes = isCustomerLocalAccount(records[KEY_ACCOUNT]);
    remote = remoteChip(records[KEY_RT_CLIENT_PAIR]);
    paint();
  });
  void detectRuntimeOs().then(paint);
  // The filter limits the observer to this one attribute of the card itself, so other changes to
  // the card cause no repaint.
  if (token) new MutationObserver(paint).observe(token, { attributeFilter: ['data-state'] });
  return true;
}
