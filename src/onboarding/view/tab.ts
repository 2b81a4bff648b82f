import { platform } from '../../shared/platform';

/** Opens an address in a tab of its own, also where the host has no tabs to offer. */
export async function openTab(url: string): Promise<void> {
  try {
    await platform.tabs.create({ url, active: true });
  } catch {
    open(url, '_blank', 'noopener');
  }
}

export async function closeOwnTab(): Promise<void> {
  try {
    const own = await platform.tabs.getCurrent();
    await platform.tabs.remove(own!.id!);
  } catch {
    close();
  }
}
