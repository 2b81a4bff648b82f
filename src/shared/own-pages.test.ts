/*
 * Checks on a fake platform whether opening the main page reuses its tab or makes a new one. Each
 * test gets its own fake, installed before the call, and then reads the tab list that the call
 * left behind.
 */
import { beforeEach, expect, test } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../tests/fakes/platform';
import { APP_PAGE, openOwnPage } from './own-pages';
import { usePlatform } from './platform';

let fake: FakePlatform;
const address = (name: string) => fake.runtime.getURL(name);

beforeEach(() => {
  fake = fakePlatform();
  usePlatform(fake);
});

test.each(['app.html', 'app.html#connect/codes', 'app.html?from=note#anything'])(
  'the main page open as %s comes to the front and stays where it is',
  async (shown) => {
    fake.tabs.open = [
      { id: 4, url: address('welcome.html') },
      { id: 5, url: address(shown) },
    ];
    // The addresses are compared without query and hash, so the asked route doesn't keep the open
    // tab from being found; its url must come out unchanged.
    expect(await openOwnPage(`${APP_PAGE}#accounting/sap`)).toBe('focused');
    expect(fake.tabs.open).toEqual([
      { id: 4, url: address('welcome.html') },
      { id: 5, url: address(shown), active: true },
    ]);
  },
);

test('without an open main page a new tab follows the route', async () => {
  fake.tabs.open = [{ id: 4, url: address('welcome.html') }];
  expect(await openOwnPage(`${APP_PAGE}#accounting/sap`)).toBe('opened');
  expect(fake.tabs.open).toHaveLength(2);
  expect(fake.tabs.open[1]).toMatchObject({ url: address('app.html#accounting/sap'), active: true });
});
