import { platform } from './platform';

/** Nothing goes without these sites, and their owner may have taken them from the extension in the browser's settings. */
const ownSites = () => ({ origins: platform.runtime.getManifest().host_permissions ?? [] });

export function mayReachSites(): Promise<boolean> {
  return platform.permissions.contains(ownSites()).catch(() => true);
}

/** The browser asks the owner; only a press may set it off. */
export function askForSites(): Promise<boolean> {
  return platform.permissions.request(ownSites()).catch(() => false);
}
