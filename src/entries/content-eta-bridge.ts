import { followRun } from '../portal/view/follow-run';
import { relaySignRequests } from '../portal/view/sign-relay';
import { createStatusPanel } from '../portal/view/status-panel';

const panel = createStatusPanel();
relaySignRequests(panel.showPress);
followRun(panel);
