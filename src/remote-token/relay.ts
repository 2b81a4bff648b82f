import { type Fields, isFields } from '../shared/records';

/**
 * The account server passes envelopes between paired devices. It is believed in nothing: what it says of
 * keys, labels and states is checked against what this device knows (`peers.ts`).
 */

/** An answer of the account server; `body` is null when it is not JSON. */
interface Reply {
  status: number;
  body: unknown;
}

/** Asks the account server in the name of the linked account: with a body a POST. */
export type RelaySender = (
  path: string,
  body: Fields | undefined,
  timeoutMs: number,
) => Promise<Reply | { network: true } | { ok: false; error: 'NOT_LINKED' }>;

/** One call of the relay. A failure is an answer too; whatever came back is untrusted. */
export type Relay = (action: RelayAction, fields?: Fields, timeoutMs?: number) => Promise<Fields>;

type RelayAction =
  | 'status'
  | 'pair_create'
  | 'pair_join'
  | 'pair_revoke'
  | 'request_push'
  | 'request_poll'
  | 'host_poll'
  | 'host_respond';

const PATH = 'remote-relay.php';
const TIMEOUT_MS = 15_000;

/** Failures after which nobody knows whether the relay heard. */
export const UNHEARD: readonly unknown[] = ['RELAY_UNREACHABLE', 'BAD_RELAY_JSON', 'NOT_LINKED'];

export function relayOver(sender: RelaySender, deviceId: () => Promise<string>): Relay {
  return async (action, fields = {}, timeoutMs = TIMEOUT_MS) => {
    const named = { action, device_id: await deviceId() };
    const answer =
      action === 'status'
        ? await sender(`${PATH}?${new URLSearchParams(named)}`, undefined, timeoutMs)
        : await sender(PATH, { ...fields, ...named }, timeoutMs);
    if ('network' in answer) return { ok: false, error: 'RELAY_UNREACHABLE' };
    if ('ok' in answer) return answer;
    return isFields(answer.body)
      ? answer.body
      : { ok: false, error: 'BAD_RELAY_JSON', status: answer.status };
  };
}
