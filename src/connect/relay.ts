/*
 * Takes the name of an action and a page's parameters, sends the matching request to the account
 * server with the stored token, and turns whatever happens into a `ConnectReply`. The table in
 * `relay-actions.ts` decides the endpoint, the fixed fields, the timeout and which parameters
 * pass. An unknown name, a missing token and a file that is too large are answered here before any
 * request is made.
 */
import { KEY_TOKEN } from '../core/account/account-record';
import { getDeviceId } from '../core/account/device-id';
import { askAsAccount, type ServerReply, serverFailure } from '../core/account/server';
import { ownPageMessages } from '../core/message-table';
import { queryString } from '../shared/query-string';
import { type Fields, fieldsOf, textOf } from '../shared/records';
import { storedRecord } from '../shared/storage';
import type { ConnectReply } from './messages';
import { CONNECT_ACTIONS, type ConnectAction } from './relay-actions';

/** A file of 5 MB as base64, with room for line ends. */
const CONNECT_UPLOAD_MAX_B64 = Math.floor(5 * 1024 * 1024 * 1.4) + 16;

/** The pages' way to the account server: they never hold the account's token themselves. */
export const connectMessages = ownPageMessages({
  'connect-call': ({ action, params }) => connectCall(textOf(action), params),
});

/** Rejects only when this device itself fails, never for what the server does. */
export async function connectCall(name: string, params: unknown): Promise<ConnectReply> {
  const action = CONNECT_ACTIONS.get(name);
  if (!action) return { ok: false, error: 'UNKNOWN_ACTION' };
  const token = await storedRecord(KEY_TOKEN);
  if (!token) return { ok: false, error: 'NOT_LINKED' };
  const given = allowed(action, fieldsOf(params));
  if (name === 'upload_preview' && textOf(given.file_b64).length > CONNECT_UPLOAD_MAX_B64)
    return { ok: false, error: 'FILE_TOO_LARGE', status: 413 };

  // The device id is added after the filter and spread last, so a page can't supply its own.
  const { path, body } = requestOf(action, { ...given, device_id: await getDeviceId() });
  const answer = await askAsAccount(path, token, body, { timeoutMs: action.timeoutMs });
  if ('network' in answer) return { ok: false, error: 'SERVER_UNREACHABLE', network: true };
  // `serverFailure` goes first; only when it finds nothing is the answer read as the action's own.
  return (await serverFailure(answer, token)) ?? replyOf(answer);
}

/**
 * Null passes, since a page may send it on purpose; undefined and inherited properties don't.
 */
function allowed({ params }: ConnectAction, given: Fields): Fields {
  const names = params.filter((name) => Object.hasOwn(given, name) && given[name] !== undefined);
  return Object.fromEntries(names.map((name) => [name, given[name]]));
}

/**
 * The presence of `body` decides where the fields go, so the empty one of an upload matters: its
 * fields travel in the body and its action stays in the query. The page's fields are spread over
 * the fixed ones, so `params` must not list a name that the action fixes.
 */
function requestOf({ endpoint, query, body }: ConnectAction, fields: Fields) {
  const asked = queryString(body ? { ...query } : { ...query, ...fields });
  return { path: asked ? `${endpoint}?${asked}` : endpoint, body: body && { ...body, ...fields } };
}

function replyOf({ status, body }: ServerReply): ConnectReply {
  const { ok, error, reason, message } = fieldsOf(body);
  // A body without `ok` counts as success; `ok: false` fails even with status 200.
  if (status >= 200 && status <= 299 && body && ok !== false) return { ok: true, status, body };
  return {
    ok: false,
    error: textOf(error) || textOf(reason) || `HTTP_${status}`,
    status,
    body,
    ...(typeof message === 'string' && { message }),
  };
}
