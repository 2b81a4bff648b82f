import type { CallThread } from '../../src/accounting/books';
import { type Port, serveBooks, type ThreadReply } from '../../src/accounting/thread/serve';

/** The books' thread without the thread. */
export function booksThread(): CallThread {
  const waiting = new Map<number, (reply: ThreadReply) => void>();
  const port: Port = {
    onmessage: null,
    postMessage: (reply) => waiting.get(reply.id)?.(structuredClone(reply)),
  };
  serveBooks(port);
  let id = 0;
  return (request) =>
    new Promise((resolve, reject) => {
      const data = structuredClone({ ...request, id: ++id });
      waiting.set(id, (reply) => ('error' in reply ? reject(new Error(reply.error)) : resolve(reply.answer)));
      port.onmessage?.({ data } as MessageEvent);
    });
}
