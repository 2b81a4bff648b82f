import { openBrowser } from '../tests/browser/harness';
import { ensurePrograms } from './chromium';
import { packageExtension } from './package-extension';
import { showToOwner, walkAlone } from './walk';

ensurePrograms();
await packageExtension('dist');
const hasDisplay = process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
const browser = await openBrowser({ visible: Boolean(hasDisplay) });
try {
  if (hasDisplay) await showToOwner(browser);
  else process.exitCode = (await walkAlone(browser)) ? 0 : 1;
} finally {
  await browser.close();
}
