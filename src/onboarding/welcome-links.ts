import { APP_PAGE, HOW_TO_PAGE } from '../shared/own-pages';
import { ACCOUNT_PAGES, STORE_LINKS, TAX_PORTAL } from '../shared/settings';

/** Where the welcome page leads. */
export const LINKS = {
  download: STORE_LINKS.downloadsHub,
  chromeWebStore: STORE_LINKS.chromeWebStore,
  downloadWinStore: STORE_LINKS.microsoftStore,
  downloadWinMsi: STORE_LINKS.winMsi,
  downloadWinExe: STORE_LINKS.winExe,
  downloadWinCompanion: STORE_LINKS.winCompanionMsi,
  downloadMacAppStore: STORE_LINKS.macAppStore,
  downloadMacDmg: STORE_LINKS.macDmg,
  downloadMacPkg: STORE_LINKS.macPkg,
  downloadUbuntuDeb: STORE_LINKS.ubuntuDeb,
  downloadUbuntuSnap: STORE_LINKS.ubuntuSnap,
  downloadUbuntuCompanion: STORE_LINKS.ubuntuCompanionDeb,
  downloadGooglePlay: STORE_LINKS.googlePlay,
  downloadAndroidApk: STORE_LINKS.androidApk,
  downloadExtensionZip: STORE_LINKS.extensionZip,
  checksums: STORE_LINKS.checksums,
  downloadsHub: STORE_LINKS.downloadsHub,
  login: ACCOUNT_PAGES.signIn,
  portal: `${TAX_PORTAL.origin}/`,
  how: HOW_TO_PAGE,
  app: APP_PAGE,
} as const;
