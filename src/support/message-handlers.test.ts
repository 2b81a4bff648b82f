/*
 * Calls the support message handlers directly, with a fake account server behind them and a token
 * in the fake storage. Each test looks at the answer the caller gets and at a side effect where
 * one matters: the requests that reached the server, the stored records or the notifications
 * shown. The server's answer has to be set before the call, because the handler asks during it.
 */
import { beforeEach, expect, test } from 'vitest';
import { fakeAccountServer } from '../../tests/fakes/account-server';
import { type FakePlatform, fakePlatform } from '../../tests/fakes/platform';
import { usePlatform } from '../shared/platform';
import { supportMessages } from './message-handlers';

const ID = 'a'.repeat(32);
/**
 * Complete enough to be sent as it stands. The refused rows spoil one field of it each, so the
 * error can come only from that field.
 */
const FEEDBACK = { type: 'problem', title: 'عنوان', details: 'تفاصيل كاملة', idempotency_key: 'qvn-0123' };

let fake: FakePlatform;
let server: ReturnType<typeof fakeAccountServer>;
beforeEach(() => {
  fake = fakePlatform();
  usePlatform(fake);
  // Written anew for every test, since some of them delete it.
  fake.storage.local.records.quorvalen_sync_token = 'token';
  server = fakeAccountServer();
});

const call = (type: keyof typeof supportMessages, message: object) =>
  supportMessages[type].handle(message, {}) as Promise<unknown>;

// The empty list of requests is the point: an error alone could also have come back from the
// server.
test.each([
  ['a title of two letters', 'feedback-send', { feedback: { ...FEEDBACK, title: 'عن' } }, 'INVALID'],
  [
    'a picture of another type',
    'feedback-send',
    { feedback: { ...FEEDBACK, image: { b64: 'AA==', mime: 'image/gif' } } },
    'BAD_IMAGE_TYPE',
  ],
  [
    'a picture that is no base64',
    'support-reply',
    { id: ID, body: 'تمام', image: { b64: '*', mime: 'image/png' } },
    'BAD_IMAGE_TYPE',
  ],
  ['a thread id that is none', 'support-get', { id: 'x' }, 'INVALID'],
] as const)('%s never leaves the device', async (_what, type, message, error) => {
  expect(await call(type, message)).toMatchObject({ ok: false, error });
  expect(server.requests).toEqual([]);
});

test('without an account nothing is asked', async () => {
  delete fake.storage.local.records.quorvalen_sync_token;
  expect(await call('support-list', {})).toEqual({ ok: false, error: 'NOT_LINKED' });
  expect(server.requests).toEqual([]);
});

// Each row has the status, the body and the part of the answer that must be there. A follow
// address on another host is replaced by the account's own page. A 200 without a ticket is still a
// failure, named after its status, as is a 500 whose body is no object. A 401 is reported as a
// link that could not be verified.
test.each([
  [
    200,
    { ok: true, ticket: { ref: 'QS-1' }, follow_url: 'https://account.quorvalen.example.evil/x' },
    {
      ok: true,
      ref: 'QS-1',
      type: 'problem',
      followUrl: 'https://account.quorvalen.example/account/support.php',
    },
  ],
  [200, { ok: true }, { ok: false, error: 'HTTP_200' }],
  [
    409,
    { error: 'OPEN_THREAD', thread: { id: ID, title: 'ط' } },
    { error: 'OPEN_THREAD', status: 409, thread: { id: ID } },
  ],
  [429, { error: 'RATE_LIMITED', retry_after: 30 }, { error: 'RATE_LIMITED', retry_after: 30 }],
  [401, { error: 'INVALID_BEARER' }, { error: 'LINK_UNVERIFIED' }],
  [500, '<h1>', { error: 'HTTP_500' }],
])('an answer %i %j to a request', async (status, body, answer) => {
  server.answer = async () => ({ status, body });
  expect(await call('feedback-send', { feedback: FEEDBACK })).toMatchObject(answer);
});

const waiting = (id: string, last_staff_at: string) => ({
  id: id.repeat(32),
  state: 'awaiting_user',
  last_staff_at,
});
/**
 * The newer thread stands second, so taking the first as the newest would give the wrong id.
 */
const LIST = {
  ok: true,
  threads: [waiting('b', '2026-12-02T08:00:00Z'), waiting('c', '2026-12-02T09:00:00Z')],
};

test('a list that the owner looks at counts as told, one that is only peeked at does not', async () => {
  server.answer = async () => ({ body: LIST });
  // A peek must leave no count behind, so this check has to come before the full call, which
  // writes it.
  await call('support-list', { peek: true });
  expect(fake.storage.local.records).not.toHaveProperty('quorvalen_support');
  // Both threads are counted, but only the newest is noted as told, with the time of its last
  // staff message. Nothing is shown, because the owner is already looking at the list.
  await call('support-list', {});
  expect(fake.storage.local.records).toMatchObject({
    quorvalen_support: { awaiting_user: 2, newest_thread_id: 'c'.repeat(32) },
    quorvalen_support_notified: { ['c'.repeat(32)]: '2026-12-02T09:00:00Z' },
  });
  expect(fake.notifications.shown).toEqual({});
});

test('a list that outlived its account leaves no count behind', async () => {
  server.answer = async () => {
    // The token goes while the request is under way: it was there for the asking and is gone when
    // the answer arrives. The caller still gets the list, but storing a count now would leave one
    // for an account that is no longer linked.
    delete fake.storage.local.records.quorvalen_sync_token;
    return { body: LIST };
  };
  expect(await call('support-list', {})).toMatchObject({ ok: true });
  expect(fake.storage.local.records).toEqual({});
});
