import { beforeEach, expect, test } from 'vitest';
import { fakeAccountServer } from '../../../tests/fakes/account-server';
import { type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';
import { usePlatform } from '../../shared/platform';
import { KEY_TOKEN } from './account-record';
import { sendDiagLog } from './diagnostics';

let platform: FakePlatform;
let server: ReturnType<typeof fakeAccountServer>;

beforeEach(() => {
  platform = fakePlatform();
  usePlatform(platform);
  platform.storage.local.records[KEY_TOKEN] = 'token-a';
  server = fakeAccountServer();
});

test.each([
  [
    { http_status: '404', detail: 'd'.repeat(300), error_code: 'e'.repeat(70), counts: { docs: 3 } },
    {
      event_type: 'client_error',
      http_status: 404,
      detail: 'd'.repeat(240),
      error_code: 'e'.repeat(64),
      counts: { docs: 3 },
    },
  ],
  [
    { event_type: 't'.repeat(70), http_status: 'none', counts: [1], schema_keys: Array(50).fill('k') },
    {
      event_type: 't'.repeat(64),
      http_status: 0,
      detail: '',
      error_code: '',
      counts: {},
      schema_keys: Array(40).fill('k'),
    },
  ],
])('an event is sent within its bounds', async (event, sent) => {
  server.answer = async () => ({ status: 422, body: { error: 'x' } });
  expect(await sendDiagLog(event)).toEqual({ status: 422, body: { error: 'x' } });
  expect(server.requests[0]?.body).toMatchObject(sent);
});

test('nothing but the known fields leaves the device', async () => {
  await sendDiagLog({ type: 'diag-log', event_type: 'backup', email: 'mona@b.eg', tax_id: '123456789' });
  expect(new Set(Object.keys(server.requests[0]?.body ?? {}))).toEqual(
    new Set([
      'product',
      'ext_version',
      'device_id',
      'event_type',
      'error_code',
      'http_status',
      'detail',
      'counts',
      'schema_keys',
    ]),
  );
});

test('without a link, or without an event, nothing is sent', async () => {
  expect(await sendDiagLog('text')).toEqual({ ok: false });
  delete platform.storage.local.records[KEY_TOKEN];
  expect(await sendDiagLog({})).toEqual({ ok: false, error: 'NOT_LINKED' });
  expect(server.requests).toEqual([]);
});
