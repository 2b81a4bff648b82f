import { ownPageMessages } from '../core/message-table';
import { type CredentialStatus, neighbours, type SavedLogin } from '../core/neighbours';
import { KEY_RUN } from '../runner/records';
import type { Failure, Incoming } from '../shared/messages';
import { platform } from '../shared/platform';
import { fieldsOf, textOf } from '../shared/records';
import { PORTAL_ID_PATTERN, SAP_AUTH_PATTERN, SAP_ORIGIN_PATTERN } from '../shared/settings';
import { storedRecord } from '../shared/storage';
import type { SavedLoginAnswer, SavedLoginCopies } from './messages';

type Operation = (login: SavedLogin) => Promise<CredentialStatus | Failure>;

/** The operations of one login card on its saved login. */
function loginCard(card: {
  login: () => SavedLogin | undefined;
  unavailable: string;
  /** Pages that an automatic login works on. */
  origins: string[];
  whenEnabled?: () => Promise<void>;
}) {
  async function operate(operation: Operation): Promise<SavedLoginAnswer> {
    const login = card.login();
    if (!login) return { ok: false, error: card.unavailable };
    const has_permission = await platform.permissions.contains({ origins: card.origins }).catch(() => false);
    return { ...(await operation(login)), has_permission };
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
  login: () => neighbours.loginStore?.portal,
  unavailable: 'PORTAL_CRED_UNAVAILABLE',
  origins: [PORTAL_ID_PATTERN],
  whenEnabled: resumeRunThatWaitsForLogin,
});

export const sapLoginCard = loginCard({
  login: () => neighbours.loginStore?.coreTax,
  unavailable: 'SAP_CRED_UNAVAILABLE',
  origins: [SAP_AUTH_PATTERN, SAP_ORIGIN_PATTERN],
});

async function resumeRunThatWaitsForLogin(): Promise<void> {
  const run = await storedRecord(KEY_RUN).catch(() => undefined);
  if (run?.phase === 'waiting_login') neighbours.runner.kick('manual');
}

/** Hands the backup both saved logins, decrypted; they never leave the extension in this form. */
export async function exportSavedLogins(): Promise<SavedLoginCopies & { ok: true }> {
  const [portal, sap] = await Promise.all([
    decrypted(neighbours.loginStore?.portal),
    decrypted(neighbours.loginStore?.coreTax),
  ]);
  return {
    ok: true,
    portalCred: portal && { email: portal.identity, password: portal.password, enabled: portal.enabled },
    sapCred: sap && { username: sap.identity, password: sap.password, enabled: sap.enabled },
  };
}

async function decrypted(login: SavedLogin | undefined) {
  try {
    const status = await login?.status();
    const secret = status?.saved ? await login?.decrypt() : undefined;
    if (!status || !secret?.ok) return null;
    const identity = secret.username || secret.email;
    return identity && secret.password
      ? { identity, password: secret.password, enabled: status.enabled }
      : null;
  } catch {
    return null;
  }
}

export async function importSavedLogins({ portalCred, sapCred }: Incoming<'vault-cred-import'>) {
  return {
    ok: true as const,
    portalRestored: await restored(neighbours.loginStore?.portal, portalCred),
    sapRestored: await restored(neighbours.loginStore?.coreTax, sapCred),
  };
}

async function restored(login: SavedLogin | undefined, copy: unknown): Promise<boolean> {
  const { username, email, password, enabled } = fieldsOf(copy);
  const identity = textOf(username) || textOf(email);
  if (!login || !identity || !textOf(password)) return false;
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
