import { expect, test } from 'vitest';
import { joinCalls } from './calls';

interface Far {
  work(): string;
}

/** A thread that hears everything and answers nothing. */
class SilentThread extends EventTarget {
  postMessage(): void {}
}

test.each([
  ['an answer that was lost', 'messageerror', {}],
  ['an error of the thread', 'error', { message: 'Out of memory' }],
  ['a thread that could not start', 'error', {}],
])('nobody waits for %s', async (_name, type, details) => {
  const thread = new SilentThread();
  const far = joinCalls<Far>(thread as never, {});
  const asked = far.work();
  thread.dispatchEvent(Object.assign(new Event(type), details));
  await expect(asked).rejects.toThrow('THREAD_FAILED');
});

test('a thread that could not start is asked nothing more', async () => {
  const thread = new SilentThread();
  const far = joinCalls<Far>(thread as never, {});
  thread.dispatchEvent(new Event('error'));
  await expect(far.work()).rejects.toThrow('THREAD_FAILED');
});

test.each([
  ['a long one', Object.fromEntries(Array.from({ length: 100 }, (_, index) => [`r${index}`, { index }]))],
  ['a short one', { ok: true }],
  ['bytes', new Uint8Array(20).fill(7)],
  ['nothing', undefined],
])('an answer arrives whole: %s', async (_name, answer) => {
  const { port1, port2 } = new MessageChannel();
  joinCalls(port1 as never, { work: () => answer });
  const far = joinCalls<Far>(port2 as never, {});
  for (const port of [port1, port2]) port.start();
  expect(await far.work()).toEqual(answer);
  port1.close();
});
