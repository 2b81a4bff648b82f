import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { watchToken } from './token-watch';

const TOKEN = { ok: true, cert_sha256: 'a'.repeat(64) };
const NO_TOKEN = { ok: true };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A watch whose worker gives these answers in turn, the last one for good; "gone" is a worker out of reach. */
function watch(...answers: unknown[]) {
  const asked: number[] = [];
  const painted: unknown[] = [];
  let visible = true;
  const token = watchToken({
    askWorker: async () => {
      const answer = answers[Math.min(asked.length, answers.length - 1)];
      asked.push(Date.now());
      return answer === 'gone' ? { reached: false, answer: undefined } : { reached: true, answer };
    },
    isWaiting: () => visible && token.status !== undefined && token.status !== TOKEN,
    onAnswer: () => painted.push(token.status),
  });
  return { token, asked, painted, hide: () => (visible = false) };
}

test('it asks every 3 seconds until a token shows, then never again', async () => {
  const { token, asked } = watch(NO_TOKEN, NO_TOKEN, TOKEN);
  token.ask();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(asked.map((at) => at - asked[0]!)).toEqual([0, 3000, 6000]);
});

test('a hidden page asks nothing', async () => {
  const { token, asked, hide } = watch(NO_TOKEN);
  token.ask();
  await vi.advanceTimersByTimeAsync(100);
  hide();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(asked).toHaveLength(1);
});

test('coming back to the page asks only for what may have changed', async () => {
  const { token, asked } = watch(TOKEN);
  token.ask();
  token.ask();
  await vi.advanceTimersByTimeAsync(4900);
  token.askWhenStale();
  expect(asked).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(200);
  token.askWhenStale();
  expect(asked).toHaveLength(2);
});

test('while the token signs, what was known of it stays', async () => {
  const { token, asked, painted } = watch(TOKEN, { ok: true, busy: true }, TOKEN);
  token.ask();
  await vi.advanceTimersByTimeAsync(0);
  token.ask();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(asked.map((at) => at - asked[0]!)).toEqual([0, 0, 1500]);
  expect(painted).toEqual([TOKEN, TOKEN, TOKEN]);
});

test('a worker that slept is asked once more before the page says anything', async () => {
  const { token, painted } = watch('gone', TOKEN);
  token.ask();
  await vi.advanceTimersByTimeAsync(240);
  expect(painted).toEqual([]);
  await vi.advanceTimersByTimeAsync(20);
  expect(painted).toEqual([TOKEN]);
});
