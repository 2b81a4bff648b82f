import type { Fields } from '../../shared/records';
import type { PollResult } from './poll';
import type { ConnectionRow } from './records';

/** What the Connect screens read of connections, from this device as from the account server. */
export interface ConnectList {
  ok: true;
  catalog: readonly { kind: string; category: string; available: boolean }[];
  /** Rows with `status`, `last_error_code` and `summary`. */
  connections: readonly Fields[];
  channels: Readonly<Record<string, Fields>>;
  stats: { connected: number; received_today: number; needs_attention: number; unmapped_codes: number };
}

/** The connection as it is, or would be, saved. */
interface Connected {
  ok: true;
  step: 'connected';
  connection: ConnectionRow;
  info: Fields;
}

interface WithBody<Body> {
  ok: true;
  body: Body;
}

interface Params {
  params: Fields;
}

declare module '../../shared/messages' {
  interface Messages {
    'local-connect-list': { request: { params?: Fields }; reply: WithBody<ConnectList> };
    'local-connect-test': {
      request: Params;
      reply: WithBody<Connected> | { ok: false; error: string; body: { ok: false; error: string } };
    };
    'local-connect-save': { request: Params; reply: WithBody<Connected> };
    'local-connect-disconnect': { request: Params; reply: WithBody<{ ok: true }> };
    'local-connect-sync': { request: { params?: Fields }; reply: { ok: boolean; body: PollResult } };
  }
}
