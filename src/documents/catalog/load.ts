import { platform } from '../../shared/platform';
import { catalog, getStats, hydrateFullData } from './installed';
import type { CatalogStats } from './records';

/** Reads a file of the package as JSON; nothing when that fails. */
export type PackageReader = (path: string) => Promise<unknown>;

const ACTIVITY_FILE = 'data/eta-official-catalog.json';
const CLASSIFICATION_FILE = 'data/gpc-full-bricks.json';

async function readPackaged(path: string): Promise<unknown> {
  try {
    // The Android app shows the pages without an extension interface, beside the same files.
    const response = await fetch(platform?.runtime?.getURL?.(path) ?? path);
    return response.ok ? await response.json() : null;
  } catch {
    return null;
  }
}

async function readBoth(read: PackageReader): Promise<CatalogStats> {
  const documents = await Promise.all([read(ACTIVITY_FILE), read(CLASSIFICATION_FILE)]);
  return hydrateFullData(...documents);
}

let load: Promise<CatalogStats> | null = null;

/** Reads the data files once, whoever asks; it never fails and tells in `loaded` whether both are there. */
export function loadOfficialData(read: PackageReader = readPackaged): Promise<CatalogStats> {
  if (catalog.official && catalog.products) return Promise.resolve(getStats());
  load ??= readBoth(read).catch(() => {
    load = null;
    return getStats();
  });
  return load;
}
