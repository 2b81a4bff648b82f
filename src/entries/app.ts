import '../shared/view/styles.css';
import '../app/view/app.css';
import * as QuorvalenAccountingUI from '../accounting/view/accounting';
import * as QuorvalenCockpit from '../app/view/cockpit/cockpit';
import * as footer from '../app/view/footer';
import * as QuorvalenApp from '../app/view/home';
import * as archiveResume from '../archive/view/resume-when-online';
import * as vaultBackup from '../backup/view/install';
import * as QuorvalenConnect from '../connect/view/connect';
import * as QuorvalenAccountUI from '../core/account/view/account-card';
import * as writing from '../core/host-update/view/note-writing';
import * as QuorvalenHaltUI from '../core/sign-gate/view/halt-card';
import * as keyBanner from '../localfirst/view/key-banner';
import * as deviceDrawer from '../navigation/view/device-drawer';
import * as router from '../navigation/view/router';
import * as QuorvalenQueueUI from '../queue/view/queue';
import * as remoteToken from '../remote-token/view/remote-token';
import { KEY_CLOCK_GAP, useClockGap } from '../shared/right-time';
import { follow } from '../shared/view/follow';
import * as QuorvaPinInput from '../shared/view/pin-field';
import * as QuorvalenFeedback from '../support/view/feedback';

Object.assign(globalThis, {
  QuorvaPinInput,
  QuorvalenHaltUI,
  QuorvalenAccountUI,
  QuorvalenApp,
  QuorvalenQueueUI,
  QuorvalenConnect,
  QuorvalenCockpit,
  QuorvalenAccountingUI,
  QuorvalenFeedback,
});

follow([KEY_CLOCK_GAP], (stored) => useClockGap(stored[KEY_CLOCK_GAP]));
Object.assign(globalThis, {
  QuorvalenVaultBackup: vaultBackup.install(document),
  QuorvalenRemoteToken: remoteToken.install(document),
});
QuorvalenConnect.install(document);
writing.install(document);
// The address may leave it to the books which of their tabs opens.
void QuorvalenAccountingUI.install(document).then(() => router.install(document));
QuorvalenHaltUI.install(document);
keyBanner.install(document);
QuorvalenAccountUI.install(document);
// Its cards belong to the home view.
deviceDrawer.install(document);
QuorvalenApp.install(document);
QuorvalenQueueUI.install(document, {
  write: QuorvalenCockpit.openQuickInvoice,
  copy: QuorvalenCockpit.cloneFromQueueItem,
  replace: QuorvalenCockpit.replaceQueueItem,
  credit: QuorvalenCockpit.creditQueueItem,
  print: QuorvalenCockpit.printTaxInvoice,
  share: QuorvalenCockpit.shareInvoiceWhatsApp,
});
QuorvalenCockpit.install(document);
footer.install(document);
archiveResume.install(document);
QuorvalenFeedback.install(document);
