import { spawnSync } from 'node:child_process';
import { accessSync, constants, existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const BROWSERS = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];

/** The browser for tests and the demonstration: the one that QUORVALEN_CHROMIUM names, else the system's. */
export function findChromium(): string | undefined {
  return process.env.QUORVALEN_CHROMIUM || BROWSERS.map(onPath).find(Boolean);
}

/** Ends with what is still to install when a program is missing. */
export function ensurePrograms(): void {
  const missing = installPrograms();
  if (!missing) return;
  console.error(missing);
  process.exit(1);
}

/** Installs Chromium, openssl and Python where it can (Debian, as root); answers what is still to install. */
export function installPrograms(): string {
  if (missingPrograms().length && existsSync('/etc/debian_version') && process.getuid?.() === 0) {
    console.log(`Installing ${missingPrograms().join(' and ')} …`);
    // A failure shows in what is still missing afterwards.
    spawnSync('apt-get', ['update', '-qq'], { stdio: 'inherit' });
    spawnSync('apt-get', ['install', '-y', '-qq', ...missingPrograms()], { stdio: 'inherit' });
  }
  const missing = missingPrograms();
  if (missing.length === 0) return '';
  return `Please install ${missing.join(' and ')} on the PATH; QUORVALEN_CHROMIUM may name a Chromium that is elsewhere.`;
}

const missingPrograms = (): string[] => [
  ...(findChromium() ? [] : ['chromium']),
  ...['openssl', 'python3'].filter((name) => !onPath(name)),
];

function onPath(name: string): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter);
  return folders.map((folder) => join(folder, name)).find(isProgram);
}

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
