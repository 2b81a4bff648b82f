/*
 * Runs `phoneStorage` against an in-memory bridge and checks which changes listeners hear of, and
 * that failed reads and writes reject the caller's promise.
 */
import { expect, test, vi } from 'vitest';
import type { AndroidBridge } from './bridge';
import { phoneStorage } from './storage';

/** An app that keeps each area as one record. */
function app() {
  const areas: Record<string, Record<string, unknown>> = { local: { a: 1 }, sync: {}, session: {} };
  const bridge = {
    storageGet: (area: string, keys: string | null) => {
      // Keys come as JSON, of one string or of an array, and `flat` makes a list of either; null
      // asks for the whole area.
      const wanted = keys === null ? Object.keys(areas[area]!) : [JSON.parse(keys)].flat();
      return JSON.stringify(Object.fromEntries(wanted.map((key) => [key, areas[area]![key]])));
    },
    storageSet: (area: string, items: string) => void Object.assign(areas[area]!, JSON.parse(items)),
    storageRemove: (area: string, keys: string) => {
      for (const key of [JSON.parse(keys)].flat()) delete areas[area]![key];
    },
  };
  return { bridge, areas, ...phoneStorage(bridge as unknown as AndroidBridge) };
}

test('pages hear of their own writes as of those of the app, but not of what stayed', async () => {
  const { area, onChanged, changedByApp } = app();
  const heard = vi.fn();
  // The broken listener is added first, so the calls that `heard` still gets show that one failure
  // doesn't silence the next listener.
  onChanged.addListener(() => {
    throw new Error('broken view');
  });
  vi.stubGlobal('reportError', () => undefined);
  onChanged.addListener(heard);
  // `a` already holds 1, so only `b` is reported.
  await area.local.set({ a: 1, b: { c: 2 } });
  await area.local.remove('a');
  changedByApp('', { d: { newValue: 4 } });
  // Changes are told from a timer, after `set` and `remove` have resolved, so the calls have to be
  // polled for.
  await expect
    .poll(() => heard.mock.calls)
    .toEqual([
      [{ b: { newValue: { c: 2 } } }, 'local'],
      [{ a: { oldValue: 1 } }, 'local'],
      [{ d: { newValue: 4 } }, 'local'],
    ]);
});

test('an app that can’t read or write is not taken for an empty one', async () => {
  const { bridge, area } = app();
  bridge.storageSet = () => {
    throw new Error('disk full');
  };
  await expect(area.local.set({ a: 2 })).rejects.toThrow('disk full');
  // Cut-off JSON makes `JSON.parse` throw inside the async `get`, which becomes a rejection.
  bridge.storageGet = () => '{"a":';
  await expect(area.local.get('a')).rejects.toThrow();
  bridge.storageGet = () => '';
  expect(await area.local.get(null)).toEqual({});
});
