import { expect, test } from 'vitest';
import { fakeEvent, fakePlatform } from '../../tests/fakes/platform';
import { usePlatform } from '../shared/platform';
import { registerPinEntryPort } from './host-update/pin-entries';
import { openPortalTab, showTab } from './show-tab';

test('no tab comes to the front while the owner types a PIN elsewhere', async () => {
  const fake = fakePlatform();
  usePlatform(fake);
  registerPinEntryPort();
  const origin = `chrome-extension://${fake.runtime.id}`;
  const port = { name: 'pin-input', sender: { id: fake.runtime.id, origin }, onDisconnect: fakeEvent() };
  fake.tabs.open = [{ id: 1, url: 'https://portal.example/' }];
  fake.runtime.onConnect.emit(port);
  await showTab(1);
  await openPortalTab('https://portal.example/login', true);
  expect(fake.tabs.open.map(({ active }) => Boolean(active))).toEqual([false, false]);

  port.onDisconnect.emit(port);
  await showTab(1);
  expect(fake.tabs.open[0]).toMatchObject({ active: true });
});
