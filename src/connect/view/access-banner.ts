/*
 * Follows the stored connections and the account, and tells the owner when this browser may not
 * reach a connection's host. Whenever either key is reported, the rows are worked out afresh, the
 * first one shut out is picked and the region is redrawn, or given null when there is none. The
 * banner's button hands that same row to the flow that asks for leave.
 */
import { belongsTo, companyOf } from '../../company/company';
import { isCustomerLocalAccount, KEY_ACCOUNT } from '../../core/account/account-record';
import { listOf } from '../../shared/records';
import { banner } from '../../shared/view/banner';
import { follow } from '../../shared/view/follow';
import { isInPhoneApp } from '../../shared/view/host-os';
import { keepingFocus, passFocus } from '../../shared/view/keep-focus';
import { html, show } from '../../shared/view/render';
import { announce } from '../../shared/view/status-line';
import { type ConnectionRow, KEY_CONNECT_CONNS, NO_HOST_ACCESS } from '../connections/records';
import { kindMeta } from '../systems';
import { letIn } from './flows/saved-connection';

/** A backup brings the connections to a new browser, but not the leave to reach them: that only its owner gives. */
export function install(page: Document): boolean {
  const region = page.getElementById('connect-access');
  // Without the region, or in the phone app, nothing is followed and the caller gets false.
  if (!region || isInPhoneApp()) return false;
  follow([KEY_CONNECT_CONNS, KEY_ACCOUNT], ({ [KEY_CONNECT_CONNS]: stored, [KEY_ACCOUNT]: account }) => {
    const rows = isCustomerLocalAccount(account) ? (listOf(stored) as ConnectionRow[]) : [];
    // One banner at a time: of two shut connections the second shows only after the first stops
    // matching.
    const shut = rows.find((row) => belongsTo(row, companyOf(account)) && row.last_error === NO_HOST_ACCESS);
    passFocus(() => show(region, shut ? askFor(shut) : null), 'nav-connect');
  });
  return true;
}

function askFor(row: ConnectionRow) {
  const { name } = kindMeta(row.kind);
  return banner({
    tone: 'wait',
    icon: 'plug',
    title: `المتصفح ده لسه مش مسموح له يوصل إلى ${name}`,
    text: 'الفواتير الجديدة من هناك مش هتوصل الطابور لحد ما توافق.',
    actions: html`<button type="button" class="primary" @click=${keepingFocus(() => letIn(row, announce))}>
      السماح بالاتصال
    </button>`,
  });
}
