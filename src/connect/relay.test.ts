/*
 * Drives `connectCall` from end to end with a fake platform and a stubbed `fetch`, so both the
 * request that leaves and the reply that comes back can be checked. Before each test the storage
 * holds a token and a device id, `sent` is emptied and `answer` is set to a plain success. A test
 * that needs another server replaces `answer` before it calls. The last test goes through the
 * router instead, to check who may call at all.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { EXTENSION_ID, fakePlatform } from '../../tests/fakes/platform';
import { KEY_TOKEN } from '../core/account/account-record';
import { routerOf } from '../core/router';
import { usePlatform } from '../shared/platform';
import { connectCall, connectMessages } from './relay';

const SERVER = 'https://account.quorvalen.example/account/api/';
const DEVICE = 'ab'.repeat(16);

let platform: ReturnType<typeof fakePlatform>;
let sent: { url: string; init: RequestInit }[];
/**
 * A function and not a ready `Response`, so that a case can throw from inside `fetch` as a lost
 * connection does.
 */
let answer: () => Response;

beforeEach(() => {
  platform = fakePlatform();
  usePlatform(platform);
  platform.storage.local.records = { [KEY_TOKEN]: 'token', quorvalen_device_id: DEVICE };
  sent = [];
  answer = () => Response.json({ ok: true, connections: [] });
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    sent.push({ url, init });
    return answer();
  });
});

// `filter: null` goes out as the text "null", because the relay drops only fields that are
// undefined. A GET has no body, so the device id joins the query as its last field.
test('a question goes out as a query, with the token and without cookies', async () => {
  expect(await connectCall('item_map_get', { filter: null, q: 'شاي & قهوة' })).toMatchObject({
    ok: true,
    status: 200,
  });
  const [{ url, init }] = sent as [(typeof sent)[0]];
  expect(url).toBe(
    `${SERVER}suite/connect.php?action=item_map&op=get&filter=null&q=${encodeURIComponent('شاي & قهوة')}&device_id=${DEVICE}`,
  );
  expect(init).toMatchObject({ credentials: 'omit', headers: { Authorization: 'Bearer token' } });
  expect(init.body).toBeUndefined();
});

// In the first case `consumer_secret` is dropped because the action doesn't list it, and the
// page's own `action` can't turn "connect" into "disconnect" for the same reason, while `user:
// null` is kept. Parameters that are no object, as in the second case, count as no fields. The
// third keeps its action in the query and sends the fields as the body.
test.each([
  [
    'connect',
    { kind: 'odoo', api_key: 'k', user: null, consumer_secret: 's', action: 'disconnect' },
    'suite/connect.php',
    { action: 'connect', kind: 'odoo', user: null, api_key: 'k' },
  ],
  ['test', 'no parameters', 'suite/connect.php', { action: 'test' }],
  [
    'upload_commit',
    { upload_id: 'u', mapping: { a: 1 } },
    'erp/v1/invoices.php?action=upload_commit',
    { upload_id: 'u', mapping: { a: 1 } },
  ],
])('"%s" sends its own fields and nothing beyond', async (action, params, endpoint, body) => {
  await connectCall(action, params);
  expect(sent[0]?.url).toBe(SERVER + endpoint);
  expect(JSON.parse(String(sent[0]?.init.body))).toEqual({ ...body, device_id: DEVICE });
});

// "toString" guards the lookup against names that every object inherits. The file is one character
// over the limit: 5 × 1024 × 1024 × 1.4 is 7,340,032, and 16 more make 7,340,048, the length that
// the next test sends.
test.each([
  ['toString', {}, { error: 'UNKNOWN_ACTION' }],
  ['', undefined, { error: 'UNKNOWN_ACTION' }],
  ['upload_preview', { file_b64: 'A'.repeat(7_340_049) }, { error: 'FILE_TOO_LARGE', status: 413 }],
])('"%s" is refused before any call', async (action, params, failure) => {
  expect(await connectCall(action, params)).toEqual({ ok: false, ...failure });
  expect(sent).toEqual([]);
});

test('a file of the full size is sent', async () => {
  expect(await connectCall('upload_preview', { file_b64: 'A'.repeat(7_340_048) })).toMatchObject({
    ok: true,
  });
});

test('without an account nothing is sent', async () => {
  platform.storage.local.records = {};
  expect(await connectCall('list', {})).toEqual({ ok: false, error: 'NOT_LINKED' });
  expect(sent).toEqual([]);
});

// A status of 200 isn't enough: without a JSON body the reply fails as HTTP_200. `reason` serves
// as the code where `error` is absent. The unknown token comes back as LINK_UNVERIFIED with
// neither status nor body, since `serverFailure` settles it before `replyOf` is reached.
test.each([
  ['no JSON', () => new Response('<html>'), { error: 'HTTP_200', status: 200, body: null }],
  [
    'a refusal with words',
    () => Response.json({ ok: false, reason: 'AUTH_FAILED', message: 'Wrong key' }, { status: 422 }),
    {
      error: 'AUTH_FAILED',
      status: 422,
      message: 'Wrong key',
      body: { ok: false, reason: 'AUTH_FAILED', message: 'Wrong key' },
    },
  ],
  [
    'a token that it does not know',
    () => Response.json({ error: 'INVALID_BEARER' }, { status: 401 }),
    { error: 'LINK_UNVERIFIED' },
  ],
  [
    'nothing',
    () => {
      throw new TypeError('Failed to fetch');
    },
    { error: 'SERVER_UNREACHABLE', network: true },
  ],
])('a server that answers %s', async (_what, reply, failure) => {
  answer = reply;
  expect(await connectCall('list', {})).toEqual({ ok: false, ...failure });
});

// The sender carries the extension's id but the origin of a web page, so the id alone doesn't open
// the relay. The reply is there as soon as the router returns, hence no await.
test('only the extension’s own pages are served', () => {
  const replies: unknown[] = [];
  const portal = { id: EXTENSION_ID, origin: 'https://invoicing.eta.gov.eg' };
  expect(routerOf(connectMessages)({ type: 'connect-call' }, portal, (reply) => replies.push(reply))).toBe(
    true,
  );
  expect(replies).toEqual([{ ok: false, error: 'FORBIDDEN_SENDER' }]);
});
