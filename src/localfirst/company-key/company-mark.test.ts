/*
 * Checks how devices of one company agree on a shared key, by running the real key, mark, backup
 * and sharing code against faked company state. Each test builds two computers with separate key
 * databases and storage, and calling the function of one makes it current by swapping the globals
 * that the code reads. The first to ask whether it has the company's key usually leaves the mark,
 * and the second is then measured against it. Order matters throughout, since every step acts on
 * whichever computer was chosen last.
 */
import 'fake-indexeddb/auto';
import '../../../tests/fakes/locks';
import { IDBFactory } from 'fake-indexeddb';
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeCompanyState } from '../../../tests/fakes/company-state';
import { fakePlatform } from '../../../tests/fakes/platform';
import { KEY_ACCOUNT, KEY_TOKEN } from '../../core/account/account-record';
import { useDeviceQueue } from '../../queue/chosen-queue';
import { usePlatform } from '../../shared/platform';
import { buildLocalQueueAdapter } from '../queue/adapter';
import { deviceQueue } from '../queue/device-queue';
import { acceptInvite, createInvite, leaveOthers } from '../sharing/key-sharing';
import { companyKeyPart } from './backup-part';
import { ensureLocalCompanyCdk, KEY_LOCAL_CDK } from './company-key';
import { hasCompanysKey } from './company-mark';
import { KEY_KEY_TROUBLE } from './key-trouble';

const COMPANY = { id: '12', formerId: '' };
let state: ReturnType<typeof fakeCompanyState>;

/** A computer of the company's owner; the result makes it the one that goes on working. */
function computer() {
  // These two belong together: the stored company key opens only with the device key from the same
  // computer's database.
  const [keys, platform] = [new IDBFactory(), fakePlatform()];
  const account = { linked: true, email: '', company_id: '12', checked_at: 1, is_seller: false };
  platform.storage.local.records = { [KEY_TOKEN]: 'token', [KEY_ACCOUNT]: account };
  return () => {
    globalThis.indexedDB = keys;
    usePlatform(platform);
    return platform.storage.local.records;
  };
}

beforeEach(() => {
  state = fakeCompanyState();
});

test('of two devices that made their keys at the same time one waits until it has joined', async () => {
  const [first, second] = [computer(), computer()];
  first();
  expect(await hasCompanysKey(COMPANY)).toBe(true);

  const records = second();
  const { fetch } = globalThis;
  // Only the first request is told that there are no marks, then the real handler is back. The
  // second computer thus leaves a mark of its own at epoch 1 beside the first one's, and reading
  // again finds two; the older counts, which its key can't open.
  vi.stubGlobal('fetch', async () => {
    vi.stubGlobal('fetch', fetch);
    return Response.json({ ok: true, wraps: [] });
  });
  expect(await hasCompanysKey(COMPANY)).toBe(false);
  expect(state.wraps).toHaveLength(2);
  expect(records[KEY_KEY_TROUBLE]).toEqual({ company_id: '12', code: 'apart' });
  // Without an answer the stored trouble decides, so the device stays shut out.
  vi.stubGlobal('fetch', async () => Response.error());
  expect(await hasCompanysKey(COMPANY)).toBe(false);
  // Nor once the account's company is known, under whose e-mail it was found.
  records[KEY_KEY_TROUBLE] = { company_id: 'owner@delta.example', code: 'apart' };
  expect(await hasCompanysKey({ ...COMPANY, formerId: 'owner@delta.example' })).toBe(false);
  vi.stubGlobal('fetch', fetch);
  first();
  expect(await hasCompanysKey(COMPANY)).toBe(true);
});

test("a backup brings the company's key to a device with invoices and a key of its own", async () => {
  const [first, second] = [computer(), computer()];
  const own = first();
  // Finding no mark, this call leaves the one that the second computer's own key fails to open
  // below.
  await hasCompanysKey(COMPANY);
  const { cdk } = await ensureLocalCompanyCdk(COMPANY);
  const snapshot = await companyKeyPart.take!({ [KEY_LOCAL_CDK]: own[KEY_LOCAL_CDK] });

  const records = second();
  const queue = buildLocalQueueAdapter(COMPANY);
  useDeviceQueue(deviceQueue(queue));
  await queue.put({ id: '1', internal_id: 'INV-1', source: 'manual' });
  expect(await hasCompanysKey(COMPANY)).toBe(false);
  await companyKeyPart.putBack(snapshot, false);
  expect((await ensureLocalCompanyCdk(COMPANY)).cdk).toEqual(cdk);
  // Polled, as the trouble may be cleared only after the restore has returned.
  await vi.waitFor(() => expect(records).not.toHaveProperty(KEY_KEY_TROUBLE));
});

test.each(['present', 'out of reach'])(
  'an older backup leaves the key with which its owner went on alone, the server %s',
  async (server) => {
    const [first, second] = [computer(), computer()];
    const own = first();
    await hasCompanysKey(COMPANY);
    const snapshot = await companyKeyPart.take!({ [KEY_LOCAL_CDK]: own[KEY_LOCAL_CDK] });

    second();
    useDeviceQueue(deviceQueue(buildLocalQueueAdapter(COMPANY)));
    await leaveOthers(COMPANY);
    const { cdk } = await ensureLocalCompanyCdk(COMPANY);
    const { fetch } = globalThis;
    if (server !== 'present') vi.stubGlobal('fetch', async () => Response.error());
    await companyKeyPart.putBack(snapshot, false);
    // Put back before the last check, which is to compare the key with the marks and not fall back
    // on stored trouble.
    vi.stubGlobal('fetch', fetch);
    expect((await ensureLocalCompanyCdk(COMPANY)).cdk).toEqual(cdk);
    expect(await hasCompanysKey(COMPANY)).toBe(true);
  },
);

test.each([
  ['an invite', true],
  ['a new key', false],
])('a device whose key was lost enters invoices again with %s', async (_what, isInvited) => {
  const [first, second] = [computer(), computer()];
  first();
  const { url = '' } = { url: '', ...(await createInvite(COMPANY)) };
  const records = second();
  await ensureLocalCompanyCdk(COMPANY);
  // An empty database loses the device key while the stored company key remains. A newly made
  // device key can't unwrap it, which gives "lost" before any mark is looked at.
  globalThis.indexedDB = new IDBFactory();
  expect(await hasCompanysKey(COMPANY)).toBe(false);
  expect(records[KEY_KEY_TROUBLE]).toMatchObject({ code: 'lost' });
  const given = { wrapped_b64: '', epoch: 1 };
  const answer = isInvited ? await acceptInvite(COMPANY, url, given) : await leaveOthers(COMPANY);
  // Joining takes over the first computer's epoch 1. A new key gets the highest marked epoch plus
  // one, 1 + 1 = 2, so its mark outranks the old one.
  expect(answer).toEqual({ ok: true, epoch: isInvited ? 1 : 2 });
  expect(await hasCompanysKey(COMPANY)).toBe(true);
});
