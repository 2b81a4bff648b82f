import { openBrowser } from '../tests/browser/harness';
import { ensurePrograms } from './chromium';
import { manifest } from './manifest';
import { packageExtension } from './package-extension';
import { type Keeper, showToOwner, walkAlone } from './walk';

ensurePrograms();
await packageExtension('dist', {}, true);
const hasDisplay = process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
if (hasDisplay) await play(process.argv[2] === 'device' ? 'device' : 'server');
else {
  console.log(`No display: the extension ${manifest().version} shows itself. Pictures are in .artifacts/.`);
  for (const keeper of ['server', 'device'] as const) {
    console.log(`An account that keeps its invoices on the ${keeper}:`);
    await play(keeper);
  }
}

async function play(keeper: Keeper): Promise<void> {
  const browser = await openBrowser({ visible: Boolean(hasDisplay) });
  try {
    await (hasDisplay ? showToOwner : walkAlone)(browser, keeper);
  } catch (error) {
    console.error(`✗ ${error instanceof Error ? error.message : error}`);
    // Sets the code without exiting, so that the browser is closed and the other account still
    // gets its turn.
    process.exitCode = 1;
  } finally {
    await browser.close();
  }
}
