import type { CallThread } from '../books';
import type { ThreadReply, ThreadRequest } from '../thread/serve';

const SCRIPT = 'books-thread.js';

interface PagePort {
  onmessage: ((event: MessageEvent<ThreadReply>) => unknown) | null;
  postMessage(request: ThreadRequest): void;
}

/** The page's end of its connection with the books' thread, which starts with the first call. */
export function connectThread(): CallThread {
  const waiting = new Map<number, { resolve(answer: unknown): void; reject(failure: Error): void }>();
  let port: PagePort | undefined;
  let calls = 0;

  function onFailure(): void {
    // The next call starts another.
    port = undefined;
    for (const { reject } of waiting.values()) reject(new Error('BOOKS_THREAD_FAILED'));
    waiting.clear();
  }
  function open(): PagePort {
    const opened = startThread(onFailure);
    opened.onmessage = ({ data }) => {
      const caller = waiting.get(data.id);
      waiting.delete(data.id);
      if ('error' in data) caller?.reject(new Error(data.error));
      else caller?.resolve(data.answer);
    };
    return opened;
  }
  return (request) =>
    new Promise((resolve, reject) => {
      port ??= open();
      const id = ++calls;
      waiting.set(id, { resolve, reject });
      port.postMessage({ ...request, id } as ThreadRequest);
    });
}

/** One thread for all open pages; a thread of the page's own where the browser shares none. */
function startThread(onFailure: () => void): PagePort {
  const thread = typeof SharedWorker === 'undefined' ? new Worker(SCRIPT) : new SharedWorker(SCRIPT);
  thread.onerror = onFailure;
  return 'port' in thread ? thread.port : thread;
}
