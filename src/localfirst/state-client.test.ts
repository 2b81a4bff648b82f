/*
 * Checks `postStateOp` from outside, with a fake platform for the stored token and a fake account
 * server that records requests and gives set answers. Each test begins with a token in storage and
 * sets up its own server.
 */
import { beforeEach, expect, test } from 'vitest';
import { fakeAccountServer } from '../../tests/fakes/account-server';
import { fakePlatform } from '../../tests/fakes/platform';
import { KEY_TOKEN } from '../core/account/account-record';
import { usePlatform } from '../shared/platform';
import { postStateOp } from './state-client';

const platform = fakePlatform();

// Puts back the token that one test removes. The client's memory of a silent server is module
// state and is not reset here, so a simulated time-out would make the tests after it get
// NETWORK_ERROR unasked.
beforeEach(() => {
  usePlatform(platform);
  platform.storage.local.records = { [KEY_TOKEN]: 'token' };
});

test('a payload cannot replace the operation or the device', async () => {
  const server = fakeAccountServer();
  await postStateOp('doc_claim', { op: 'purge_company_server_data', device_id: 'other', attempt: 1 });
  expect(server.requests[0]).toMatchObject({
    endpoint: 'state.php',
    token: 'token',
    body: { op: 'doc_claim', device_id: expect.stringMatching(/^[0-9a-f]{32}$/), attempt: 1 },
  });
});

test('without an account nothing is sent', async () => {
  const server = fakeAccountServer();
  platform.storage.local.records = {};
  expect(await postStateOp('sync')).toEqual({ ok: false, error: 'NOT_LINKED' });
  expect(server.requests).toEqual([]);
});

// A body with fields is passed on as it is, even without `ok`; for any other body `ok` comes from
// the status.
test.each([
  [
    { status: 409, body: { ok: false, error: 'LEASED' } },
    { http: 409, ok: false, error: 'LEASED' },
  ],
  [{ body: { claim_token: 't' } }, { http: 200, claim_token: 't' }],
  [{ body: '' }, { http: 200, ok: true }],
  [
    { status: 500, body: '<html>' },
    { http: 500, ok: false },
  ],
])('the answer %j', async (given, answer) => {
  fakeAccountServer().answer = async () => given;
  expect(await postStateOp('doc_claim')).toEqual(answer);
});

test('a lost connection', async () => {
  fakeAccountServer().answer = async () => {
    throw new TypeError('Failed to fetch');
  };
  expect(await postStateOp('doc_claim')).toEqual({ ok: false, error: 'NETWORK_ERROR' });
});
