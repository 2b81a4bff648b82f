import { CORE_TAX_PORTAL, TAX_PORTAL } from '../shared/settings';

/**
 * The only places that a saved password may be typed into. Whole origins are compared, never the
 * beginning of an address: that would also fit a look-alike host.
 */
export const PORTAL_ID_ORIGIN = TAX_PORTAL.identityOrigin;
export const SAP_AUTH_ORIGINS = [
  `${CORE_TAX_PORTAL.authOrigin}:${CORE_TAX_PORTAL.authPort}`,
  CORE_TAX_PORTAL.authOrigin,
] as const;
const SAP_APP_ORIGINS = [`${CORE_TAX_PORTAL.origin}:${CORE_TAX_PORTAL.port}`, CORE_TAX_PORTAL.origin];

const isOneOf = (origins: readonly string[]) => (address: string) =>
  URL.canParse(address) && origins.includes(new URL(address).origin);

export const isExactPortalLoginOrigin = isOneOf([PORTAL_ID_ORIGIN]);
export const isExactSapLoginOrigin = isOneOf(SAP_AUTH_ORIGINS);
export const isExactSapAppOrigin = isOneOf(SAP_APP_ORIGINS);
/** The tax portal itself, where a good login ends. */
export const isTaxPortal = isOneOf([TAX_PORTAL.origin]);
