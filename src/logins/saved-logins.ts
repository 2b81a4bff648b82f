import { ownPageMessages } from '../core/message-table';
import { neighbours } from '../core/neighbours';
import type { Failure, Incoming } from '../shared/messages';
import { fieldsOf, textOf } from '../shared/records';
import { storedRecord } from '../shared/storage';
import { KEY_RUN } from '../submissions/records';
import type { LoginProfile } from './login-profile';
import { portalLogin, sapLogin } from './login-store';
import type { SavedLoginAnswer, SavedLoginCopies } from './messages';
import { endLoginEpisode, hasPortalLoginPermission } from './portal-login';
import type { CredentialStatus } from './records';
import { hasSapLoginPermissions } from './sap-login';

type Operation = (login: LoginProfile) => Promise<CredentialStatus | Failure>;

/** The operations of one login card on its saved login. */
function loginCard(card: {
  login: LoginProfile;
  mayLogIn: () => Promise<boolean>;
  whenEnabled?: () => Promise<void>;
}) {
  async function operate(operation: Operation): Promise<SavedLoginAnswer> {
    const has_permission = await card.mayLogIn();
    return { ...(await operation(card.login)), has_permission };
  }
  async function change(operation: Operation): Promise<SavedLoginAnswer> {
    const answer = await operate(operation);
    if (answer.ok && answer.enabled) await card.whenEnabled?.();
    return answer;
  }
  return {
    status: () => operate((login) => login.status()),
    save: ({ username, email, password, enabled }: Incoming<'sap-cred-save'>) =>
      change((login) => login.save(username ?? email, password, { enabled: enabled !== false })),
    toggle: ({ enabled, resetFailure }: Incoming<'sap-cred-toggle'>) =>
      change((login) => login.setEnabled(enabled === true, { resetFailure: resetFailure === true })),
    clear: () => operate((login) => login.clear()),
  };
}

export const portalLoginCard = loginCard({
  login: portalLogin,
  mayLogIn: hasPortalLoginPermission,
  whenEnabled: resumeRunThatWaitsForLogin,
});

export const sapLoginCard = loginCard({
  login: sapLogin,
  mayLogIn: hasSapLoginPermissions,
});

async function resumeRunThatWaitsForLogin(): Promise<void> {
  await endLoginEpisode();
  const run = await storedRecord(KEY_RUN).catch(() => undefined);
  if (run?.phase === 'waiting_login') neighbours.runner.kick('manual');
}

/** Hands the backup both saved logins, decrypted; they never leave the extension in this form. */
export async function exportSavedLogins(): Promise<SavedLoginCopies & { ok: true }> {
  const [portal, sap] = await Promise.all([decrypted(portalLogin), decrypted(sapLogin)]);
  return {
    ok: true,
    portalCred: portal && { email: portal.identity, password: portal.password, enabled: portal.enabled },
    sapCred: sap && { username: sap.identity, password: sap.password, enabled: sap.enabled },
  };
}

/** Null where none is saved, or where it can no longer be read: the other one is still worth a backup. */
async function decrypted(login: LoginProfile) {
  const secret = await login.decrypt().catch(() => null);
  if (!secret?.ok) return null;
  return { identity: secret.username, password: secret.password, enabled: secret.enabled };
}

export async function importSavedLogins({ portalCred, sapCred }: Incoming<'vault-cred-import'>) {
  return {
    ok: true as const,
    portalRestored: await restored(portalLogin, portalCred),
    sapRestored: await restored(sapLogin, sapCred),
  };
}

async function restored(login: LoginProfile, copy: unknown): Promise<boolean> {
  const { username, email, password, enabled } = fieldsOf(copy);
  const identity = textOf(username) || textOf(email);
  if (!identity || !textOf(password)) return false;
  const outcome = await login.save(identity, password, { enabled: enabled !== false }).catch(() => null);
  return outcome?.ok === true;
}

export const loginMessages = ownPageMessages({
  'portal-cred-status': portalLoginCard.status,
  'portal-cred-save': portalLoginCard.save,
  'portal-cred-toggle': portalLoginCard.toggle,
  'portal-cred-clear': portalLoginCard.clear,
  'sap-cred-status': sapLoginCard.status,
  'sap-cred-save': sapLoginCard.save,
  'sap-cred-toggle': sapLoginCard.toggle,
  'sap-cred-clear': sapLoginCard.clear,
  'vault-cred-export': exportSavedLogins,
  'vault-cred-import': importSavedLogins,
});
