import 'fake-indexeddb/auto';
import '../../tests/fakes/locks';
import { IDBFactory } from 'fake-indexeddb';
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeCompanyState } from '../../tests/fakes/company-state';
import { fakePlatform } from '../../tests/fakes/platform';
import { KEY_TOKEN } from '../core/account/account-record';
import { fromBase64 } from '../shared/bytes';
import { usePlatform } from '../shared/platform';
import { ensureLocalCompanyCdk, sessionOf } from './company-key/company-key';
import { utf8 } from './crypto/ciphers';
import { QUEUE_AD, SETTINGS_AD } from './crypto/labels';
import { buildLocalQueueAdapter } from './queue/adapter';
import { saveLocalSettings } from './settings';

const COMPANY = { id: '12', formerId: '' };
const INVOICE = { id: 'woo:1', internal_id: 'INV-1', source: 'woo', doc_kind: 'invoice', document: {} };
let state: ReturnType<typeof fakeCompanyState>;

beforeEach(() => {
  globalThis.indexedDB = new IDBFactory();
  const platform = fakePlatform();
  usePlatform(platform);
  platform.storage.local.records = { [KEY_TOKEN]: 'token' };
  state = fakeCompanyState();
});

/** What a device with the company's key reads in the server's only entry. */
async function copy(label: string): Promise<unknown> {
  const session = await sessionOf(await ensureLocalCompanyCdk(COMPANY));
  const [entry] = [...state.entries.values()];
  const plain = entry && (await session.open(fromBase64(entry.blob)!, utf8(label)));
  return plain && JSON.parse(new TextDecoder().decode(plain));
}

/** The next answers to "sync" that don't come, with their effect or without it. */
function loseAnswers(count: number, hasEffect: boolean): void {
  const { fetch } = globalThis;
  vi.stubGlobal('fetch', async (address: string, request: RequestInit) => {
    if (count === 0 || !String(request.body).includes('"op":"sync"')) return fetch(address, request);
    count--;
    if (hasEffect) await fetch(address, request);
    return new Response('', { status: 502 });
  });
}

test.each<[string, () => void]>([
  ['an answer was lost', () => loseAnswers(1, true)],
  ['the server was away', () => loseAnswers(3, false)],
  [
    'another device wrote often',
    () => {
      for (const entry of state.entries.values()) entry.version += 25;
    },
  ],
  ['the owner deleted them', () => state.entries.clear()],
])("the server's copies hold the present state again after %s", async (_what, happen) => {
  const queue = buildLocalQueueAdapter(COMPANY);
  await queue.put(INVOICE);
  await vi.waitFor(async () => expect(await copy(QUEUE_AD)).toMatchObject({ decision: 'review' }));
  happen();
  await queue.approve(INVOICE.id);
  await queue.reject(INVOICE.id);
  await vi.waitFor(async () => {
    await queue.reload();
    expect(await copy(QUEUE_AD)).toMatchObject({ decision: 'rejected' });
  });
  const asked = state.requests.length;
  await queue.reload();
  expect(state.requests).toHaveLength(asked);
});

test('each change of the settings reaches their copy', async () => {
  for (const tax_type of ['T2', 'T3']) {
    await saveLocalSettings(COMPANY, { tax_type });
    await vi.waitFor(async () => expect(await copy(SETTINGS_AD)).toMatchObject({ tax_type }));
  }
});
