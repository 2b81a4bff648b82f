import { detectHostOs, type HostOs } from '../host-os';
import { platform } from '../platform';

/** Whether the page shows in the Android app, where nothing runs by itself. */
export const isInPhoneApp = () => document.documentElement.dataset.qvAndroidApp === '1';

let platformOs = '';

/**
 * The owner's system: the browser's own report, once it has come, knows it better than its name does, and
 * the signing application, whose answer may be given, better still.
 */
export function hostOs(answer?: unknown): HostOs {
  return detectHostOs(globalThis, answer, platformOs);
}

export async function detectRuntimeOs(): Promise<HostOs> {
  platformOs = await platform.runtime.getPlatformInfo().then(
    ({ os }) => os,
    () => '',
  );
  return hostOs();
}
