/*
 * Runs needsInstallByHand over host records written straight into the fake platform's local
 * storage. The table covers single states, while the last test takes one application through
 * several answers and calls hostUpdateStage before those that depend on what the application
 * replied.
 */
import { expect, test } from 'vitest';
import { fakePlatform } from '../../../tests/fakes/platform';
import { usePlatform } from '../../shared/platform';
import { needsInstallByHand } from './by-hand';
import { hostUpdateStage } from './stage';

/**
 * Protocol 2 is high enough, but 0.9.0 lies below the built-in floor of 1.0.0, so signing is
 * refused for the version alone.
 */
const OLD = { version: '0.9.0', protocol: 2, os: 'linux', caps: ['update'] };

// The two failure rows stand on either side of the limit of three in a row: 2 gives false, 3 gives
// true.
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

test('an old one that finds nothing newer, until it does or another is installed', async () => {
  const platform = fakePlatform();
  usePlatform(platform);
  const { records } = platform.storage.local;
  const answers = (answer: object) => {
    platform.native.onRequest = (_request, port) => port.answer(answer);
  };
  records.quorvalen_host_state = { host: OLD, updated_at: 1 };
  answers({ phase: 'up_to_date' });
  await hostUpdateStage();
  expect(await needsInstallByHand()).toBe(true);
  // Being stuck is tied to one version: once the host reports 0.9.1, the noted version no longer
  // matches, and the answer turns false without another stage call.
  records.quorvalen_host_state = { host: { ...OLD, version: '0.9.1' }, updated_at: 2 };
  expect(await needsInstallByHand()).toBe(false);

  await hostUpdateStage();
  expect(await needsInstallByHand()).toBe(true);
  answers({ phase: 'staged', version: '1.3.0' });
  await hostUpdateStage();
  expect(await needsInstallByHand()).toBe(false);
});
