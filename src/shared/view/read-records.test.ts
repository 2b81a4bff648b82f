import { expect, test } from 'vitest';
import { fakePlatform } from '../../../tests/fakes/platform';
import { usePlatform } from '../platform';
import { readRecords } from './read-records';

test('many records are of one moment, though they come in several answers', async () => {
  const platform = fakePlatform();
  usePlatform(platform);
  const { local } = platform.storage;
  const keys = Array.from({ length: 30 }, (_, index) => `r${index}`);
  await local.set(Object.fromEntries(keys.map((key) => [key, 'before'])));
  const { get } = local;
  let answers = 0;
  const writeMeanwhile = async (wanted: string[]) => {
    const answer = await get(wanted);
    if (++answers === 2) {
      await local.set({ r0: 'after', r29: 'after', other: 'after' });
      await local.remove('r1');
    }
    return answer;
  };
  Object.assign(local, { get: writeMeanwhile });
  const records = await readRecords('local', [...keys, 'missing']);
  expect(Object.keys(records)).toHaveLength(29);
  expect(records).toMatchObject({ r0: 'after', r2: 'before', r29: 'after' });
});
