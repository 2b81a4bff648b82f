import { toBase64 } from '../../shared/bytes';
import { ACCOUNT_PAGES, ACCOUNT_SERVER } from '../../shared/settings';
import type { AndroidBridge } from '../bridge';
import { isOwnAddress, type PageSide } from '../platform';
import { tellOwner } from './notice';

const FILE_NAME = 'quorvalen-export.bin';
/** Of what only this page can read. */
const IN_PAGE = /^(blob|data):/i;
const NOT_SAVED = 'مقدرناش نحفظ الملف على الموبايل. جرّب تاني.';

/** What leads out of the page: addresses, files and the printer. */
export function pageSide(bridge: AndroidBridge): PageSide {
  const side: PageSide = {
    address: () => location.href,
    reload: () => location.reload(),
    open(address) {
      // A picture that the page made.
      if (IN_PAGE.test(address)) void side.saveFile('', address).catch(() => tellOwner(NOT_SAVED));
      else if (isOwnAddress(address)) location.assign(address);
      else if (isSignIn(address)) bridge.startAccountLogin(address);
      else bridge.openExternalUrl(address);
    },
    async saveFile(name, address) {
      if (!IN_PAGE.test(address)) return bridge.openExternalUrl(address);
      const response = await fetch(address);
      const type = response.headers.get('Content-Type') || 'application/octet-stream';
      const bytes = new Uint8Array(await response.arrayBuffer());
      bridge.saveAndShareFile(name || FILE_NAME, type, toBase64(bytes));
    },
  };
  return side;
}

/** The account's sign-in that ends with the link: the app does it itself. */
function isSignIn(address: string): boolean {
  const url = URL.parse(address);
  return (
    url?.origin === ACCOUNT_SERVER.origin &&
    url.pathname === new URL(ACCOUNT_PAGES.signIn).pathname &&
    address.includes('extension-sync.php')
  );
}

/** Links, windows and the printer lead to the app, since the web view has no tabs and keeps no files. */
export function leadToApp(page: Document, bridge: AndroidBridge, side: PageSide): void {
  page.addEventListener(
    'click',
    (event) => {
      const link = event.target instanceof Element && event.target.closest<HTMLAnchorElement>('a[href]');
      if (!link) return;
      const isFile = link.hasAttribute('download');
      if (!isFile && (isOwnAddress(link.href) || !/^https?:/i.test(link.href))) return;
      event.preventDefault();
      if (!isFile) side.open(link.href);
      else side.saveFile(link.download, link.href).catch(() => tellOwner(NOT_SAVED));
    },
    { capture: true },
  );
  Object.assign(globalThis, {
    print: () => bridge.printPage(page.title || 'Quorvalen-Document'),
    open(address: string | URL = '') {
      side.open(new URL(address, location.href).href);
      return null;
    },
  });
}
