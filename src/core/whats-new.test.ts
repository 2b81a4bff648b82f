import { beforeEach, expect, test } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../tests/fakes/platform';
import { usePlatform } from '../shared/platform';
import { KEY_LAST_UPDATE, openHowOnInstall, WELCOME_KEY } from './whats-new';

let fake: FakePlatform;

beforeEach(() => {
  fake = fakePlatform();
  fake.runtime.manifest.version = '0.2.0';
  usePlatform(fake);
});

const events: [
  what: string,
  details: chrome.runtime.InstalledDetails,
  noMore: boolean,
  opens: string | null,
  recorded: boolean,
][] = [
  ['an installation', { reason: 'install' }, false, 'welcome.html', false],
  ['an update', { reason: 'update', previousVersion: '0.1.9' }, false, 'welcome.html?whatsnew=0.2.0', true],
  ['an update without notes', { reason: 'update', previousVersion: '0.1.9' }, true, null, true],
  ['a reload of the same version', { reason: 'update', previousVersion: '0.2.0' }, false, null, false],
  ['an update of the browser', { reason: 'chrome_update' }, false, null, false],
];

test.each(events)('%s', async (_what, details, noMore, opens, recorded) => {
  fake.storage.local.records[WELCOME_KEY] = { noMore };
  await openHowOnInstall(details);
  expect(fake.tabs.open.map((tab) => tab.url)).toEqual(opens ? [fake.runtime.getURL(opens)] : []);
  expect(fake.storage.local.records[KEY_LAST_UPDATE]).toEqual(
    recorded ? { from: '0.1.9', to: '0.2.0', at: expect.any(Number), seenInApp: false } : undefined,
  );
});

test('notes of an update show even when storage is full', async () => {
  fake.storage.local.writeError = 'QUOTA_BYTES quota exceeded';
  await openHowOnInstall({ reason: 'update', previousVersion: '0.1.9' });
  expect(fake.tabs.open).toHaveLength(1);
});
