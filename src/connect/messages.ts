import type { Fields } from '../shared/records';

/** What a Connect action came to, whether the account server or this device served it. */
export type ConnectReply =
  | { ok: true; status: number; body: unknown }
  | {
      ok: false;
      error: string;
      /** The server's own words. */
      message?: string;
      /** With the body, there only when the server answered. */
      status?: number;
      body?: unknown;
      /** Only for "SERVER_UNREACHABLE". */
      network?: true;
    };

declare module '../shared/messages' {
  interface Messages {
    'connect-call': { request: { action: string; params?: Fields }; reply: ConnectReply };
  }
}
