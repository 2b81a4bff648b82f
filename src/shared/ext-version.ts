import { platform } from './platform';

/** The running extension's version; empty when it can't be read, which ends all that counts by version. */
export function extVersion(): string {
  try {
    const { version } = platform.runtime.getManifest();
    return /^\d{1,4}(\.\d{1,6}){0,3}$/.test(version) ? version : '';
  } catch {
    return '';
  }
}
