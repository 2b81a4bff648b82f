import { followRun } from '../portal/view/follow-run';
import { relaySignRequests } from '../portal/view/sign-relay';
import { createStatusPanel } from '../portal/view/status-panel';

relaySignRequests();
followRun(createStatusPanel());
