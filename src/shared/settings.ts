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

/**
 * The tax authority's core-taxation portal; reserved hosts stand in until the operator sets its own.
 * Each host answers on its own port and on the default one.
 */
export const CORE_TAX_PORTAL = {
  authOrigin: 'https://login.core-taxation.example',
  authPort: 8080,
  origin: 'https://core-taxation.example',
  port: 44300,
  /** Where taxpayers choose their company and go on to the application. */
  workspaceOrigin: 'https://workspace.core-taxation.example',
} as const;

const SAP_APPLICATION = `${CORE_TAX_PORTAL.origin}:${CORE_TAX_PORTAL.port}/sap/bc/ui5_ui5/sap/ZETA_MCFAPP/index.html?sap-client=300&sap-language=ar`;
export const SAP_HOME_URL = `${SAP_APPLICATION}#/home`;
/** The VAT return's screen. */
export const SAP_FORM_URL = `${SAP_APPLICATION}#/Form/VTF1`;
export const SAP_WORKSPACE_URL = `${CORE_TAX_PORTAL.workspaceOrigin}/workspace/dashboard`;

/** Host permissions that the automatic logins need; the owner grants them when saving a login. */
export const PORTAL_ID_PATTERN = `${TAX_PORTAL.identityOrigin}/*`;
export const SAP_AUTH_PATTERN = `${CORE_TAX_PORTAL.authOrigin}/*`;
export const SAP_ORIGIN_PATTERN = `${CORE_TAX_PORTAL.origin}/*`;
export const SAP_WORKSPACE_ORIGIN_PATTERN = `${CORE_TAX_PORTAL.workspaceOrigin}/*`;

/** The account server; a reserved host stands in until its operator sets one. */
export const ACCOUNT_SERVER = {
  origin: 'https://account.quorvalen.example',
  /** Five lower-case letters and an underscore in front of every account token. */
  tokenPrefix: 'qvsyn_',
  /** In front of the tokens with which an owner's own system sends invoices. */
  apiTokenPrefix: 'qvapi_',
  /** In front of everything that lets somebody in: such words never stand in a text that people read. */
  secretPrefixes: ['qvsyn_', 'qvapi_', 'qvn_', 'quorvalen_'],
  /** Names this product to the account server. */
  productCode: 'quorvalen-extension',
  checkInEndpoint: 'extension-check.php',
  /** Its invoice queue. */
  invoicesPath: '/account/api/erp/v1/invoices.php',
} as const;

/** Pages of the account server that the owner is led to. */
export const ACCOUNT_PAGES = {
  /** Signs in with Google and goes on to the page that hands the link over. */
  signIn: `${ACCOUNT_SERVER.origin}/account/login.php?google=1&next=${encodeURIComponent('/account/extension-sync.php?suite=1')}`,
  support: `${ACCOUNT_SERVER.origin}/account/support.php`,
  /** The account itself, with a way to write to the maker. */
  suite: `${ACCOUNT_SERVER.origin}/account/suite.php`,
} as const;

/** The product's public site; a reserved host stands in until the maker sets one. */
export const PUBLIC_SITE = 'https://quorvalen.example';
const FILES = `${PUBLIC_SITE}/downloads/quorvalen`;

/** Where the extension and its applications are to be had: listings in the stores, and files. */
export const STORE_LINKS = {
  downloadsHub: `${PUBLIC_SITE}/#downloads`,
  chromeWebStore: `${PUBLIC_SITE}/store/chrome`,
  microsoftStore: `${PUBLIC_SITE}/store/microsoft`,
  googlePlay: `${PUBLIC_SITE}/store/google-play`,
  ubuntuSnap: `${PUBLIC_SITE}/store/snap`,
  macAppStore: `${PUBLIC_SITE}/store/mac`,
  winMsi: `${FILES}/Quorvalen-Desktop-1.0.0-x64.msi`,
  winExe: `${FILES}/Quorvalen-Desktop-Setup-1.0.0-x64.exe`,
  winCompanionMsi: `${FILES}/Quorvalen-1.0.0-x64.msi`,
  macDmg: `${FILES}/Quorvalen-Desktop-1.0.0-arm64.dmg`,
  macPkg: `${FILES}/Quorvalen-Desktop-1.0.0-arm64.pkg`,
  ubuntuDeb: `${FILES}/quorvalen-desktop-suite_1.0.0_amd64.deb`,
  ubuntuCompanionDeb: `${FILES}/quorvalen-suite_1.0.0_amd64.deb`,
  androidApk: `${FILES}/Quorvalen-Android-1.0.0.apk`,
  extensionZip: `${FILES}/quorvalen-extension-0.1.11.zip`,
  checksums: `${FILES}/SHA256SUMS.txt`,
} as const;

/** Other pages that the extension only links to. */
export const LINKS = {
  privacy: `${PUBLIC_SITE}/privacy`,
  whatsappShare: 'https://wa.me/',
} as const;

/** The public half of the key that fixes the extension's id (RSA 2048, DER, base64). */
export const EXTENSION_KEY =
  'MIIBIjANBgkqhkiG9w0BAQEFAAOCAQ8AMIIBCgKCAQEAluE5xdEA0Ry3xDtlRB9gdyd5Y2qXgueIUECHUPl+EQwyvKSY3hTt57fI8MfOkwEx5AiKzu7RD2iqKKecleD8DUzW9swwCDjweBK6r9grfQjNG9rhYFJtKZFGtAauHEDJzWVqz1etvKtvp1TVnhOnWaL3udQBmwDSmpiPrGpwF1pvVfBvvY+uI2V1YwdM67U7ncpJpO82bQUp7GZ84YI4M75jRlKMCMGPTqnbCBRL/yEKWgw+uEfOe7lvx68zJct/qCSOCfzssgnDmTZ888nctX+f7mUk1eU0FX0zbyFr+2kaembz1qtNGKbl4Xu8HJSUqSkqnIHduHXwAkRP1fvg+QIDAQAB';

/** The id that the browser derives from that key; the Android app shows the pages without a browser that knows it. */
export const EXTENSION_ID = 'bihegjecbpbhdfhpojnlcfcpifejbnhm';
/** Where the Android app serves the pages from; a host that leads nowhere outside of it. */
export const APP_ORIGIN = 'https://appassets.androidplatform.net';
