import { pause } from './pause';
import { type Fields, fieldsOf } from './records';
import { failureText } from './text';

/** Functions that the two sides of a thread offer each other; arguments and results are copied. */
export interface Port {
  postMessage(message: unknown): void;
  addEventListener(type: string, listener: (event: MessageEvent) => void): void;
}

// biome-ignore lint/suspicious/noExplicitAny: any function that can be offered
type Functions<T> = { [K in keyof T]: (...args: any[]) => unknown };

export type Remote<T extends Functions<T>> = {
  [K in keyof T]: (...args: Parameters<T[K]>) => Promise<Awaited<ReturnType<T[K]>>>;
};

interface Answer {
  value?: unknown;
  failure?: string;
}

type Message =
  { id: number; name: string; args: unknown[] } | { id: number; part: Fields } | (Answer & { id: number });

/** So many members of an answer are copied at once: a snapshot's records together would hold up the page. */
const AT_ONCE = 8;

/** Bytes and the like go as they are. */
const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype;

/**
 * Answers the other side's calls, and gives its functions. What one throws arrives as an error with the text that
 * `codeOf` gives it; nobody waits for an answer that was lost, or for a thread that could not start.
 */
export function joinCalls<Far extends Functions<Far>>(
  port: Port,
  own: object,
  codeOf: (failure: unknown) => string = failureText,
): Remote<Far> {
  const waiting = new Map<number, (answer: Answer) => void>();
  /** What has arrived of long answers. */
  const begun = new Map<number, Fields>();
  let calls = 0;

  async function answer({ id, name, args }: { id: number; name: string; args: unknown[] }) {
    try {
      const value = await (own as Record<string, (...args: unknown[]) => unknown>)[name]!(...args);
      if (!isRecord(value)) return port.postMessage({ id, value });
      const members = Object.entries(value);
      while (members.length > AT_ONCE) {
        port.postMessage({ id, part: Object.fromEntries(members.splice(0, AT_ONCE)) });
        await pause(0);
      }
      port.postMessage({ id, value: Object.fromEntries(members) });
    } catch (failure) {
      port.postMessage({ id, failure: codeOf(failure) });
    }
  }

  port.addEventListener('message', ({ data }: MessageEvent<Message>) => {
    if ('name' in data) return void answer(data);
    const { id } = data;
    const parts = begun.get(id);
    if ('part' in data) return void begun.set(id, { ...parts, ...data.part });
    begun.delete(id);
    waiting.get(id)?.(parts && !data.failure ? { value: { ...parts, ...fieldsOf(data.value) } } : data);
    waiting.delete(id);
  });

  let hasEnded = false;
  const fail = () => {
    for (const settle of waiting.values()) settle({ failure: 'THREAD_FAILED' });
    waiting.clear();
    begun.clear();
  };
  // An answer for which there was no memory.
  port.addEventListener('messageerror', fail);
  port.addEventListener('error', (event) => {
    // What a running thread throws has a text; one that never ran will answer no later call either.
    hasEnded ||= !('message' in event);
    fail();
  });

  const call = (name: string, args: unknown[]) =>
    new Promise((resolve, reject) => {
      if (hasEnded) return reject(new Error('THREAD_FAILED'));
      const id = ++calls;
      waiting.set(id, ({ value, failure }) =>
        failure === undefined ? resolve(value) : reject(new Error(failure)),
      );
      port.postMessage({ id, name, args });
    });
  return new Proxy({} as Remote<Far>, {
    get:
      (_, name) =>
      (...args: unknown[]) =>
        call(String(name), args),
  });
}
