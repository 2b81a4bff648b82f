import { expect, test } from 'vitest';
import { chain } from './chain';

test('a failed task is told to its own caller and the next one still runs after it', async () => {
  const run = chain();
  const order: string[] = [];
  const first = run(async () => {
    await new Promise((resolve) => setTimeout(resolve, 5));
    order.push('first');
    throw new Error('broken');
  });
  const second = run(() => {
    order.push('second');
    throw new Error('broken at once');
  });
  const third = run(() => order.push('third'));

  await expect(first).rejects.toThrow('broken');
  await expect(second).rejects.toThrow('broken at once');
  await expect(third).resolves.toBe(3);
  expect(order).toEqual(['first', 'second', 'third']);
});
