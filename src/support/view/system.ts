/*
 * Gathers the technical facts that accompany a support request: browser, platform, the extension's
 * version and the account's email. The stored account and the browser's detailed hints are read
 * side by side, and a failed read of either becomes undefined, so that it doesn't hold back the
 * request.
 */
import { KEY_ACCOUNT } from '../../core/account/account-record';
import { platform } from '../../shared/platform';
import { fieldsOf, textOf } from '../../shared/records';
import { storedRecord } from '../../shared/storage';
import { type SystemInfo, systemInfo } from '../request/system-info';

interface ClientHints {
  platform?: string;
  getHighEntropyValues?(hints: readonly string[]): Promise<unknown>;
}

/** What goes along with a request by itself. */
export async function readSystem(): Promise<SystemInfo> {
  const { userAgent, userAgentData } = navigator as Navigator & { userAgentData?: ClientHints };
  // `Promise.resolve` gives `.catch` a promise even where the browser has no client hints.
  const [account, hints] = await Promise.all([
    storedRecord(KEY_ACCOUNT).catch(() => undefined),
    Promise.resolve(userAgentData?.getHighEntropyValues?.(['platformVersion', 'uaFullVersion'])).catch(
      () => undefined,
    ),
  ]);
  const { platformVersion, uaFullVersion } = fieldsOf(hints);
  return systemInfo({
    ua: userAgent,
    uaData: {
      platform: textOf(userAgentData?.platform),
      platformVersion: textOf(platformVersion),
      fullVersion: textOf(uaFullVersion),
    },
    version: platform.runtime.getManifest().version,
    email: textOf(account?.email),
  });
}
