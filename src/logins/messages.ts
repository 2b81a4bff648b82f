import type { Failure } from '../shared/messages';
import type { CredentialStatus } from './records';

/** What the login cards get: never the secret, but whether the browser lets the extension log in there. */
export type SavedLoginAnswer = (CredentialStatus | Failure) & { has_permission?: boolean };

interface SaveFields {
  email?: string;
  username?: string;
  password: string;
  enabled?: boolean;
}

interface ToggleFields {
  enabled: boolean;
  /** Forgets that the last automatic login failed. */
  resetFailure?: boolean;
}

/** The saved logins as the backup carries them. */
export interface SavedLoginCopies {
  portalCred: { email: string; password: string; enabled: boolean } | null;
  sapCred: { username: string; password: string; enabled: boolean } | null;
}

declare module '../shared/messages' {
  interface Messages {
    'portal-cred-status': { reply: SavedLoginAnswer };
    'portal-cred-save': { request: SaveFields; reply: SavedLoginAnswer };
    'portal-cred-toggle': { request: ToggleFields; reply: SavedLoginAnswer };
    'portal-cred-clear': { reply: SavedLoginAnswer };
    'sap-cred-status': { reply: SavedLoginAnswer };
    'sap-cred-save': { request: SaveFields; reply: SavedLoginAnswer };
    'sap-cred-toggle': { request: ToggleFields; reply: SavedLoginAnswer };
    'sap-cred-clear': { reply: SavedLoginAnswer };
    'vault-cred-export': { reply: SavedLoginCopies & { ok: true } };
    'vault-cred-import': {
      request: SavedLoginCopies;
      reply: { ok: true; portalRestored: boolean; sapRestored: boolean };
    };
  }
}
