import { type Fields, fieldsOf } from '../../shared/records';
import { errorText } from '../error-texts';
import type { ConnectReply } from '../messages';
import { call } from './call';
import { say } from './message-line';

/** The owner's connections as last loaded; every tab that needs them shares this one. */
export const connections: {
  /** The body of the last good answer; null before the first. */
  list: Fields | null;
  /** Why the last load failed; empty after a good one. */
  error: string;
} = { list: null, error: '' };

type Painter = (quiet: boolean) => void;
const painters = new Set<Painter>();

/** Calls back after every load; `quiet` after a failed one that the painter need not show. */
export function onConnections(paint: Painter): void {
  painters.add(paint);
}

/** A quiet load says why it failed and leaves the panels as they are. */
export async function loadList(quiet = false): Promise<ConnectReply> {
  const reply = await call('list');
  if (reply.ok) {
    if (connections.error) say('');
    Object.assign(connections, { list: fieldsOf(reply.body), error: '' });
  } else {
    connections.error = errorText(reply);
    // A panel that has nothing to show yet says it in its own place.
    if (quiet || connections.list) say(connections.error);
  }
  for (const paint of painters) paint(quiet && !reply.ok);
  return reply;
}
