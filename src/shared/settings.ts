/**
 * Everything that depends on who runs the system: addresses, names and codes.
 * The manifest is built from these values, so a change here needs a new build.
 */

/** The tax authority's e-invoicing portal. */
export const TAX_PORTAL = {
  origin: 'https://invoicing.eta.gov.eg',
  identityOrigin: 'https://id.eta.gov.eg',
  gatewayOrigin: 'https://api.invoicing.eta.gov.eg',
  domain: 'eta.gov.eg',
} as const;

/** The tax authority's core-taxation portal; reserved hosts stand in until the operator sets its own. */
export const CORE_TAX_PORTAL = {
  authOrigin: 'https://login.core-taxation.example',
  origin: 'https://core-taxation.example',
} as const;

/** Host permissions that the automatic logins need; the owner grants them when saving a login. */
export const PORTAL_ID_PATTERN = `${TAX_PORTAL.identityOrigin}/*`;
export const SAP_AUTH_PATTERN = `${CORE_TAX_PORTAL.authOrigin}/*`;
export const SAP_ORIGIN_PATTERN = `${CORE_TAX_PORTAL.origin}/*`;

/** The account server; a reserved host stands in until its operator sets one. */
export const ACCOUNT_SERVER = {
  origin: 'https://account.quorvalen.example',
  /** Five lower-case letters and an underscore in front of every account token. */
  tokenPrefix: 'qvsyn_',
  /** Names this product to the account server. */
  productCode: 'quorvalen-extension',
  checkInEndpoint: 'extension-check.php',
} as const;

/** Pages that the extension only links to. */
export const LINKS = {
  download: 'https://account.quorvalen.example/download',
  chromeStore: 'https://account.quorvalen.example/store/chrome',
  androidStore: 'https://account.quorvalen.example/store/android',
  privacy: 'https://account.quorvalen.example/privacy',
  whatsappShare: 'https://wa.me/',
} as const;

/** The public half of the key that fixes the extension's id (RSA 2048, DER, base64). */
export const EXTENSION_KEY =
  'MIIBIjANBgkqhkiG9w0BAQEFAAOCAQ8AMIIBCgKCAQEAluE5xdEA0Ry3xDtlRB9gdyd5Y2qXgueIUECHUPl+EQwyvKSY3hTt57fI8MfOkwEx5AiKzu7RD2iqKKecleD8DUzW9swwCDjweBK6r9grfQjNG9rhYFJtKZFGtAauHEDJzWVqz1etvKtvp1TVnhOnWaL3udQBmwDSmpiPrGpwF1pvVfBvvY+uI2V1YwdM67U7ncpJpO82bQUp7GZ84YI4M75jRlKMCMGPTqnbCBRL/yEKWgw+uEfOe7lvx68zJct/qCSOCfzssgnDmTZ888nctX+f7mUk1eU0FX0zbyFr+2kaembz1qtNGKbl4Xu8HJSUqSkqnIHduHXwAkRP1fvg+QIDAQAB';
