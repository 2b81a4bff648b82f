import { platform } from './platform';

/** A version as a manifest may state it. */
export const EXT_VERSION = /^\d{1,4}(\.\d{1,6}){0,3}$/;

/** The running extension's version; empty when it can't be read, which ends all that counts by version. */
export function extVersion(): string {
  try {
    const { version } = platform.runtime.getManifest();
    return EXT_VERSION.test(version) ? version : '';
  } catch {
    return '';
  }
}
