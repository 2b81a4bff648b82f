import { detectHostOs, type HostOs } from '../../../shared/host-os';
import { platform } from '../../../shared/platform';

let platformOs = '';

/** The owner's system: the browser's own report, once it has come, knows it better than its name does. */
export function hostOs(): HostOs {
  return detectHostOs(globalThis, null, platformOs);
}

export async function detectRuntimeOs(): Promise<HostOs> {
  platformOs = await platform.runtime.getPlatformInfo().then(
    ({ os }) => os,
    () => '',
  );
  return hostOs();
}
