import type { PageWindow } from '../core-taxation/filler/view/page';
import * as runner from '../core-taxation/filler/view/sap-runner';

/** Makes the filler known to a page; again and again without effect. */
function install(given: PageWindow = globalThis as unknown as PageWindow): true {
  const window = given as PageWindow & { QuorvalenSap?: object };
  window.QuorvalenSap = Object.assign(window.QuorvalenSap ?? {}, runner, { install });
  runner.installNetworkObserver(window);
  runner.installBridge(window);
  return true;
}

install();
