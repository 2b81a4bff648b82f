import { type Port, serveBooks } from '../accounting/thread/serve';

// A shared thread gets a port for each page; a page's own thread is its port itself.
if ('onconnect' in globalThis)
  addEventListener('connect', (event) => serveBooks((event as MessageEvent).ports[0] as unknown as Port));
else serveBooks(globalThis as unknown as Port);
