import { platform } from './platform';
import { quietly } from './quietly';

const EVERY_MS = 20_000;

/** The browser ends a worker that only waits: after half a minute, or after five while a page awaits its answer. */
export async function awakeDuring<T>(task: Promise<T>): Promise<T> {
  const calls = setInterval(() => quietly(() => platform.runtime.getPlatformInfo()), EVERY_MS);
  return task.finally(() => clearInterval(calls));
}
