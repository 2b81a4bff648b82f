import { openBrowser } from '../tests/browser/harness';
import { ensurePrograms } from './chromium';
import { packageExtension } from './package-extension';
import { showToOwner, walkAlone } from './walk';

ensurePrograms();
await packageExtension('dist', {}, true);
const hasDisplay = process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
const browser = await openBrowser({ visible: Boolean(hasDisplay) });
try {
  if (hasDisplay) await showToOwner(browser);
  else await walkAlone(browser);
} catch (error) {
  console.error(`✗ ${error instanceof Error ? error.message : error}`);
  process.exitCode = 1;
} finally {
  await browser.close();
}
