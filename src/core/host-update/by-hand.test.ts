import { expect, test } from 'vitest';
import { fakePlatform } from '../../../tests/fakes/platform';
import { usePlatform } from '../../shared/platform';
import { needsInstallByHand } from './by-hand';

const OLD = { version: '0.9.0', protocol: 2, os: 'linux', caps: ['update'] };

test.each([
  ['an old one that cannot update itself', { ...OLD, caps: [] }, {}, true],
  ['an old one whose update failed twice', OLD, { quorvalen_host_update: { failCount: 2 } }, false],
  ['an old one whose updates keep failing', OLD, { quorvalen_host_update: { failCount: 3 } }, true],
  [
    'one that is being updated',
    { ...OLD, caps: [] },
    { quorvalen_host_updating: { version: '1.3.0', at: Date.now() } },
    false,
  ],
  ['one that may sign', { ...OLD, version: '1.2.0', caps: [] }, {}, false],
  ['one without a version that is blocked', {}, { quorvalen_host_policy: { legacy_blocked: true } }, true],
])('%s', async (_, host, records, needsHelp) => {
  const platform = fakePlatform();
  usePlatform(platform);
  Object.assign(platform.storage.local.records, {
    quorvalen_host_state: { host, updated_at: 1 },
    ...records,
  });
  expect(await needsInstallByHand()).toBe(needsHelp);
});
