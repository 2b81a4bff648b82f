import type { CallThread } from '../books';
import type { ThreadReply, ThreadRequest } from '../thread/serve';

/** The page's end of its connection; the thread starts with the first call. */
export function connectThread(connect: () => PagePort = bookThread): CallThread {
  const waiting = new Map<number, { resolve(answer: unknown): void; reject(failure: Error): void }>();
  let port: PagePort | undefined;
  let calls = 0;
  const open = () => {
    const opened = connect();
    opened.onmessage = ({ data }) => {
      const caller = waiting.get(data.id);
      waiting.delete(data.id);
      if ('error' in data) caller?.reject(new Error(data.error));
      else caller?.resolve(data.answer);
    };
    return opened;
  };
  return (request) =>
    new Promise((resolve, reject) => {
      port ??= open();
      const id = ++calls;
      waiting.set(id, { resolve, reject });
      port.postMessage({ ...request, id } as ThreadRequest);
    });
}

interface PagePort {
  onmessage: ((event: MessageEvent<ThreadReply>) => unknown) | null;
  postMessage(request: ThreadRequest): void;
}

const SCRIPT = 'books-thread.js';

/** One thread for all open pages; a thread of the page's own where the browser shares none. */
function bookThread(): PagePort {
  return typeof SharedWorker === 'undefined' ? new Worker(SCRIPT) : new SharedWorker(SCRIPT).port;
}
