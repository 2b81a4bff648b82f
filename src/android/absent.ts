import { joinTables, messagesFrom } from '../core/message-table';
import { NO_LOGIN } from '../logins/login-view';
import { KEY_PORTAL_ACTIVITY } from '../portal/tasks/activity-record';
import type { MessageType } from '../shared/messages';
import { NOT_ON_PHONE } from '../shared/not-on-phone';
import { localArea, storageRemove } from '../shared/storage';

const anySender = () => true;

/** What takes the token, a tax portal, another system of the owner's or a browser that runs on by itself. */
const COMPUTER_ONLY = [
  'arm-pin',
  'sign',
  'run-now',
  'run-for-company',
  'q-attention',
  'q-cancel',
  'portal-hud-arm-pin',
  'portal-hud-sync',
  'portal-open-app',
  'portal-cred-save',
  'portal-cred-toggle',
  'portal-cred-clear',
  'sap-cred-save',
  'sap-cred-toggle',
  'sap-cred-clear',
  'sap-sync-run',
  'sap-sync-vat-history',
  'sap-open-workspace',
  'sap-fetch-doc',
  'sap-draft-execute',
  'portal-verify-rin',
  'portal-month-completeness',
  'portal-document',
  'portal-archive-autosync-set',
  'portal-code-list',
  'portal-code-register',
  'portal-code-verify',
  'portal-code-search',
  'item-code-choose',
  'connect-call',
  'local-connect-test',
  'local-connect-sync',
  'local-upload-preview',
  'local-upload-commit',
  'local-handover-export',
  'local-purge-server',
  'local-recovery-create',
  'local-recovery-restore',
  'local-key-alone',
  'local-device-confirm',
  'local-invite-create',
  'local-invite-accept',
] as const satisfies readonly MessageType[];

const computerOnly = messagesFrom(
  anySender,
  Object.fromEntries(COMPUTER_ONLY.map((type) => [type, () => NOT_ON_PHONE])) as {
    [K in (typeof COMPUTER_ONLY)[number]]: () => typeof NOT_ON_PHONE;
  },
);

const noLogin = () => ({ ok: true, saved_at: 0, ...NO_LOGIN, has_permission: true }) as const;

/** Asked without the owner's doing: nothing is there, runs or was done. */
const nothingHere = messagesFrom(anySender, {
  'forget-pin': () => ({ ok: true, error: '', pin_saved: false }),
  'portal-cred-status': noLogin,
  'sap-cred-status': noLogin,
  'vault-cred-export': () => ({ ok: true, portalCred: null, sapCred: null }),
  'vault-cred-import': () => ({ ok: true, portalRestored: false, sapRestored: false }),
  'welcome-portal-status': () => ({ ok: true, portalOpen: false, portalLoggedIn: false }),
  'sap-sync-cancel': () => ({ ok: true, wasRunning: false }),
  'sap-sync-status': () => ({
    ok: true,
    hasPermission: true,
    hasAuthPermission: true,
    autoLoginSaved: false,
    autoLoginEnabled: false,
    autoLoginFailed: false,
    hasSapTab: false,
    sapTabId: null,
    hasWorkspaceTab: false,
    inFlight: false,
    cooldownRemainingMs: 0,
    progress: null,
  }),
  'archive-resume-if-needed': () => ({ ok: true, skipped: true }),
  'portal-archive-sync': ({ autoSilent }) =>
    autoSilent === true ? { ok: true, skipped: true } : NOT_ON_PHONE,
  async 'portal-archive-cancel'() {
    await storageRemove(localArea(), [KEY_PORTAL_ACTIVITY]);
    return { ok: true, wasRunning: false };
  },
});

/** The answers where the phone has nothing of what is asked for. */
export const absentMessages = joinTables([computerOnly, nothingHere]);
