import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { packageExtension } from '../../scripts/package-extension';

/** Runs once before the browser tests: they test the extension as it is built from the present source. */
export default async function setup(): Promise<() => void> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvalen-extension-'));
  await packageExtension(folder);
  process.env.QUORVALEN_EXTENSION = folder;
  return () => rmSync(folder, { recursive: true, force: true });
}
