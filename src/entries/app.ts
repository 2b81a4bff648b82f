import '../shared/view/styles.css';
import '../app/view/app.css';
import * as QuorvalenAccountUI from '../app/view/account-card';
import * as QuorvalenCockpit from '../app/view/cockpit/cockpit';
import * as deviceDrawer from '../app/view/cockpit/device-drawer';
import * as footer from '../app/view/footer';
import * as QuorvalenHaltUI from '../app/view/halt-card';
import * as QuorvalenApp from '../app/view/home';
import * as laterViews from '../app/view/later-views';
import * as router from '../app/view/router';
import * as archiveResume from '../archive/view/resume-when-online';
import * as QuorvalenConnect from '../connect/view/connect';
import * as QuorvalenQueueUI from '../queue/view/queue';
import * as QuorvaPinInput from '../shared/view/pin-field';

Object.assign(globalThis, {
  QuorvaPinInput,
  QuorvalenHaltUI,
  QuorvalenAccountUI,
  QuorvalenApp,
  QuorvalenQueueUI,
  QuorvalenConnect,
  QuorvalenCockpit,
});

laterViews.install(document);
QuorvalenConnect.install(document);
void router.install(document);
QuorvalenHaltUI.install(document);
QuorvalenAccountUI.install(document);
// Its cards belong to the home view.
deviceDrawer.install(document);
QuorvalenApp.install(document);
QuorvalenQueueUI.install(document);
QuorvalenCockpit.install(document);
footer.install(document);
archiveResume.install(document);
