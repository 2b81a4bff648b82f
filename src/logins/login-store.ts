import { PORTAL_ID_PATTERN, SAP_AUTH_PATTERN, SAP_ORIGIN_PATTERN } from '../shared/settings';
import { loginProfile } from './login-profile';
import { maskIdentity } from './mask';
import {
  isExactPortalLoginOrigin,
  isExactSapAppOrigin,
  isExactSapLoginOrigin,
  PORTAL_ID_ORIGIN,
  SAP_AUTH_ORIGINS,
} from './origins';
import { KEY_PORTAL_LOGIN, KEY_SAP_LOGIN } from './records';

/** The login of the tax portal's identity page. */
export const portalLogin = loginProfile({
  storageKey: KEY_PORTAL_LOGIN,
  keyId: 'portal_kek_v1',
  label: 'quorvalen:portal-login:v1',
  isIdentity: (text) => text.includes('@'),
  refusal: 'INVALID_EMAIL',
});

const SAP_KEY_ID = 'sap_kek_v1';

/** The login of the core-taxation portal. */
export const sapLogin = loginProfile({
  storageKey: KEY_SAP_LOGIN,
  keyId: SAP_KEY_ID,
  label: 'quorvalen:core-taxation-login:v1',
  isIdentity: (text) => text.length >= 2,
  refusal: 'INVALID_USERNAME',
});

type Overrides = Parameters<typeof portalLogin.clear>[0];

export async function clearAll(overrides?: Overrides): Promise<{ ok: true }> {
  await Promise.all([portalLogin.clear(overrides), sapLogin.clear(overrides)]);
  return { ok: true };
}

const sapNamespace = {
  STORAGE_KEY: KEY_SAP_LOGIN,
  KEY_ID: SAP_KEY_ID,
  AUTH_ORIGIN: SAP_AUTH_ORIGINS[0],
  AUTH_ORIGINS: [...SAP_AUTH_ORIGINS],
  AUTH_PATTERN: SAP_AUTH_PATTERN,
  ORIGIN_PATTERN: SAP_ORIGIN_PATTERN,
  isExactLoginOrigin: isExactSapLoginOrigin,
  isExactAppOrigin: isExactSapAppOrigin,
};

const namespace = {
  clearAll,
  maskEmail: maskIdentity,
  STORAGE_KEY: KEY_PORTAL_LOGIN,
  SAP_STORAGE_KEY: KEY_SAP_LOGIN,
  PORTAL_ID_ORIGIN,
  PORTAL_ID_PATTERN,
  SAP_AUTH_ORIGINS: [...SAP_AUTH_ORIGINS],
  SAP_AUTH_ORIGIN: SAP_AUTH_ORIGINS[0],
  SAP_AUTH_PATTERN,
  SAP_ORIGIN_PATTERN,
  isExactPortalLoginOrigin,
  isExactSapLoginOrigin,
  isExactSapAppOrigin,
  sap: Object.assign(sapNamespace, sapLogin),
};

/** The store under its published name. */
export const QuorvalenPortalCred = Object.assign(namespace, portalLogin);
