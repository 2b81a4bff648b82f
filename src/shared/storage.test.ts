import '../../tests/fakes/locks';
import { beforeEach, expect, test } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../tests/fakes/platform';
import { usePlatform } from './platform';
import { changeRecord, changeRecords } from './storage';

declare module './storage' {
  interface StoredRecords {
    test_from: number;
    test_to: number;
  }
}

let platform: FakePlatform;
beforeEach(() => {
  platform = fakePlatform();
  usePlatform(platform);
  platform.storage.local.records = { test_from: 10, test_to: 0 };
});

/** As a page and the worker do it, each naming the records in its own order. */
const move = (keys: readonly ('test_from' | 'test_to')[], amount: number) =>
  changeRecords(keys, async ({ test_from = 0, test_to = 0 }) => {
    await Promise.resolve();
    return test_from < amount ? {} : { test_from: test_from - amount, test_to: test_to + amount };
  });

test('changes of several records at once lose nothing and wait for each other without end', async () => {
  const written: string[] = [];
  platform.storage.onChanged.addListener((changes: object) => written.push(Object.keys(changes).join()));
  const last = await Promise.all([
    move(['test_from', 'test_to'], 3),
    move(['test_to', 'test_from'], 4),
    changeRecord('test_from', (stored = 0) => stored + 1),
    move(['test_from', 'test_to'], 9),
  ]);
  expect(last.at(-1)).toEqual({ test_from: 4, test_to: 7 });
  expect(platform.storage.local.records).toEqual({ test_from: 4, test_to: 7 });
  expect(written).toEqual(['test_from,test_to', 'test_from,test_to', 'test_from']);
});

test('a change that cannot be written is told and changes nothing', async () => {
  platform.storage.local.set = async () => {
    throw new Error('QUOTA_BYTES quota exceeded');
  };
  await expect(move(['test_from', 'test_to'], 3)).rejects.toThrow('QUOTA_BYTES');
  expect(platform.storage.local.records).toEqual({ test_from: 10, test_to: 0 });
});
