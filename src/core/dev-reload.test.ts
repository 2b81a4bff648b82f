import { beforeEach, expect, test, vi } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../tests/fakes/platform';
import { usePlatform } from '../shared/platform';
import { type DevReloadOutcome, devSelfReloadTick } from './dev-reload';

let fake: FakePlatform;

beforeEach(() => {
  fake = fakePlatform();
  fake.runtime.manifest.version = '0.1.0';
  usePlatform(fake);
});

const MINUTE = 60_000;
const ago = (minutes: number) => Date.now() - minutes * MINUTE;

interface Case {
  onDisk?: string;
  installType?: string;
  stored?: Record<string, unknown>;
}
const cases: [what: string, given: Case, outcome: DevReloadOutcome][] = [
  ['a new version on disk', {}, 'reload'],
  ['an installation from the store', { installType: 'normal' }, 'not-development'],
  ['the same version', { onDisk: '0.1.0' }, 'same'],
  ['a version with a suffix', { onDisk: '0.2.0-beta' }, 'bad-version'],
  ['a held run lock', { stored: { quorvalen_run_lock: { owner: 'a', at: ago(2) } } }, 'busy'],
  ['a left run lock', { stored: { quorvalen_run_lock: { owner: 'a', at: ago(4) } } }, 'reload'],
  [
    'a signature on its way',
    { stored: { quorvalen_digests: { a: { state: 'in_flight', at: ago(1) } } } },
    'busy',
  ],
  [
    'a submission on its way',
    { stored: { quorvalen_submitted: { 1: { state: 'posting', at: ago(1) } } } },
    'busy',
  ],
  ['a reload that did not help', { stored: { quorvalen_dev_reload: { to: '0.2.0', at: ago(9) } } }, 'recent'],
  [
    'another version since the last reload',
    { stored: { quorvalen_dev_reload: { to: '0.1.5', at: ago(9) } } },
    'reload',
  ],
];

test.each(cases)(
  '%s',
  async (_what, { onDisk = '0.2.0', installType = 'development', stored = {} }, outcome) => {
    vi.stubGlobal('fetch', async () => Response.json({ version: onDisk }));
    Object.assign(fake.management, { getSelf: async () => ({ installType }) });
    fake.storage.local.records = stored;
    expect(await devSelfReloadTick()).toBe(outcome);
    expect(fake.runtime.reloads).toBe(outcome === 'reload' ? 1 : 0);
  },
);
