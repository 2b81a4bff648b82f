/*
 * Checks how a company's key is made, stored, replaced, recovered and shared, along with the
 * credentials it encrypts. Each test starts with an empty IndexedDB and a fresh fake platform, and
 * a further IDBFactory plays the part of another device, since the device's own key lives there
 * while the company's record lies in platform storage. Several tests open stored bytes with Node's
 * crypto and not with the code under test, which pins the stored format: a change to a salt, label
 * or offset fails here even if sealing and opening still agree.
 */
import 'fake-indexeddb/auto';
import { createDecipheriv, hkdfSync, pbkdf2Sync } from 'node:crypto';
import { IDBFactory } from 'fake-indexeddb';
import { beforeEach, expect, test } from 'vitest';
import { type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';
import type { Company } from '../../company/company';
import { fromBase64, toBase64 } from '../../shared/bytes';
import { usePlatform } from '../../shared/platform';
import { fieldsOf } from '../../shared/records';
import { openConnSecret, sealConnSecret } from '../connector-secrets';
import { generateDeviceKey } from '../crypto/wraps';
import { ensureLocalCompanyCdk, replaceLocalCompanyCdk } from './company-key';
import { ensureDeviceKey } from './device-key';
import {
  cdkAcceptInvite,
  cdkConfirmDevice,
  cdkCreateInvite,
  cdkRotateEpoch,
  invitePart,
} from './other-devices';
import { buildRecoveryCode, cdkRestoreFromRecovery, createRecovery } from './recovery';

/**
 * The formerId is the e-mail under which things are kept until the id is known; a later test uses
 * it as the id.
 */
const DELTA: Company = { id: '12', formerId: 'owner@delta.example' };
const NILE: Company = { id: '13', formerId: 'owner@nile.example' };
/**
 * All five fields are written out, empty ones included, because one test compares the whole
 * decrypted record with this.
 */
const SECRET = {
  apiKey: 'odoo-key',
  consumerKey: '',
  consumerSecret: '',
  token: '',
  origin: 'https://odoo.example',
};
/**
 * The storage name under which the first company's key is looked up.
 */
const KEY = 'quorvalen_local_cdk';

let platform: FakePlatform;
let records: () => Record<string, { company_id: string; epoch: number; b64: string }>;

// Without a new database and platform, a key from one test would be found by the next, and "makes
// a key" would pass by reading one.
beforeEach(() => {
  globalThis.indexedDB = new IDBFactory();
  platform = fakePlatform();
  usePlatform(platform);
  // A function and not a value, because a test may put a new object in place of records; each call
  // reads the present one.
  records = () => platform.storage.local.records as ReturnType<typeof records>;
});

test('callers that come at once get one key, which is stored encrypted', async () => {
  // Both calls start before either has stored anything, so without a shared run each could make
  // its own key.
  const [one, two] = await Promise.all([ensureLocalCompanyCdk(DELTA), ensureLocalCompanyCdk(DELTA)]);
  expect(one).toEqual(two);
  expect(records()[KEY]).toMatchObject({ company_id: '12', epoch: 1 });
  // A bare key has 32 bytes, so the length of 190 shows that it isn't stored as it is.
  expect(fromBase64(records()[KEY]!.b64)).toHaveLength(190);
  expect(await ensureLocalCompanyCdk(DELTA)).toEqual(one);
});

test('a bare key of an earlier store stays the key and is encrypted at once', async () => {
  const bare = new Uint8Array(32).fill(7);
  // The bare record has neither company nor epoch; the key is then expected to belong to the
  // asking company with epoch 1.
  platform.storage.local.records = { [KEY]: { b64: toBase64(bare) } };
  expect(await ensureLocalCompanyCdk(DELTA)).toEqual({ cdk: bare, epoch: 1, companyId: '12' });
  expect(fromBase64(records()[KEY]!.b64)).toHaveLength(190);
});

test('a key that does not open on this device fails and is not replaced', async () => {
  await ensureLocalCompanyCdk(DELTA);
  // Copied, so that a change made to the record in place would show in the comparison.
  const stored = structuredClone(records()[KEY]);
  // The device's own key is gone while the company's record stays: the call must fail and not
  // quietly make a new key, which would leave the old record lost.
  globalThis.indexedDB = new IDBFactory();
  await expect(ensureLocalCompanyCdk(DELTA)).rejects.toThrow();
  expect(records()[KEY]).toEqual(stored);
});

test('each company keeps its own key and credentials', async () => {
  const delta = await ensureLocalCompanyCdk(DELTA);
  await sealConnSecret(DELTA, 'odoo', SECRET);
  const nile = await ensureLocalCompanyCdk(NILE);
  expect(nile.cdk).not.toEqual(delta.cdk);
  // A company without credentials of its own gets empty ones, not an error and not those of the
  // other company.
  expect((await openConnSecret(NILE, 'odoo')).apiKey).toBe('');
  await sealConnSecret(NILE, 'odoo', { ...SECRET, apiKey: 'nile-key' });
  expect((await openConnSecret(NILE, 'odoo')).apiKey).toBe('nile-key');
  expect((await openConnSecret(DELTA, 'odoo')).apiKey).toBe('odoo-key');
  // Making the second company's key must not have pushed out the first one's.
  expect(await ensureLocalCompanyCdk(DELTA)).toEqual(delta);
});

test('credentials open with the company’s key from their stored form alone', async () => {
  await sealConnSecret(DELTA, 'odoo', SECRET);
  const { cdk } = await ensureLocalCompanyCdk(DELTA);
  const blob = Buffer.from(
    fieldsOf(fieldsOf(records().quorvalen_connect_secrets).odoo).b64 as string,
    'base64',
  );
  // The key for credentials is derived from the company's key with the company id as salt, so it
  // differs between companies.
  const opener = Buffer.from(hkdfSync('sha256', cdk, '12', 'quorvalen-connector-key-v1', 32));
  // Byte 0 stands before the nonce, bytes 1 to 12 are the nonce, the last 16 are the tag and the
  // ciphertext lies between.
  const cipher = createDecipheriv('aes-256-gcm', opener, blob.subarray(1, 13));
  // The connector's name is part of the authenticated data, so credentials sealed for "odoo" don't
  // open under another name.
  cipher.setAAD(Buffer.from('quorvalen-connector-secret-v1|odoo')).setAuthTag(blob.subarray(-16));
  const plain = Buffer.concat([cipher.update(blob.subarray(13, -16)), cipher.final()]);
  expect(JSON.parse(plain.toString())).toEqual(SECRET);
});

test('what was kept under the e-mail passes to the company once its id is known', async () => {
  // Before the id is known, the e-mail stands in both fields.
  const before = await ensureLocalCompanyCdk({ id: DELTA.formerId, formerId: DELTA.formerId });
  await sealConnSecret({ id: DELTA.formerId, formerId: DELTA.formerId }, 'odoo', SECRET);
  // Key and epoch stay as they were and only the company's name on them changes; a new key would
  // make the credentials unreadable.
  expect(await ensureLocalCompanyCdk(DELTA)).toEqual({ ...before, companyId: '12' });
  expect((await openConnSecret(DELTA, 'odoo')).apiKey).toBe('odoo-key');
});

test('an accepted key takes the place of the stored one, and credentials stay readable', async () => {
  await sealConnSecret(DELTA, 'odoo', SECRET);
  const inviter = { cdk: new Uint8Array(32).fill(9), epoch: 3 };
  // The credentials were sealed under the earlier key, so the replacement must not leave them
  // behind.
  await replaceLocalCompanyCdk(DELTA, inviter);
  expect(await ensureLocalCompanyCdk(DELTA)).toEqual({ ...inviter, companyId: '12' });
  expect((await openConnSecret(DELTA, 'odoo')).apiKey).toBe('odoo-key');
});

test('the recovery code alone opens the company’s key, and making one changes no key', async () => {
  const key = await ensureLocalCompanyCdk(DELTA);
  const code = buildRecoveryCode(Uint8Array.from({ length: 16 }, (_, index) => index * 32 + index));
  expect(code).toBe('QVN-ABCD-EFGH-JKLM-NPQR');
  const { rkKey, wrapped, epoch } = await createRecovery(DELTA, code);
  expect(epoch).toBe(1);
  expect(platform.storage.sync.records).toEqual({ [rkKey]: { epoch: 1, blob: wrapped } });

  // Five bytes come first, then 12 of nonce, the ciphertext and 16 of tag. The code as text is the
  // password, and the salt contains the company id.
  const blob = Buffer.from(wrapped, 'base64');
  const opener = pbkdf2Sync(code, 'bx-wq-pepn|12', 100_000, 32, 'sha256');
  const cipher = createDecipheriv('aes-256-gcm', opener, blob.subarray(5, 17));
  cipher.setAAD(Buffer.from('quorvalen-recovery-wrap-data-v1')).setAuthTag(blob.subarray(-16));
  const opened = Buffer.concat([cipher.update(blob.subarray(17, -16)), cipher.final()]);
  expect(opened).toEqual(Buffer.from(key.cdk));

  expect(await cdkRestoreFromRecovery('12', code)).toEqual(key);
  // The code is used exactly as given, so small letters make another password. Another company's
  // id fails earlier, as no record is found for it.
  await expect(cdkRestoreFromRecovery('12', code.toLowerCase())).rejects.toThrow();
  await expect(cdkRestoreFromRecovery('13', code)).rejects.toThrow('RECOVERY_NOT_FOUND');
  expect(await ensureLocalCompanyCdk(DELTA)).toEqual(key);
});

test('two devices compute one code for their pair, for each company and epoch another', async () => {
  const devices = [new IDBFactory(), new IDBFactory()] as const;
  const first = await ensureDeviceKeyOn(devices[0]);
  const second = await ensureDeviceKeyOn(devices[1]);
  // Runs on whichever device globalThis.indexedDB points to, which after the two calls above is
  // the second.
  const codeFor = async (companyId: string, epoch: number, peer: Uint8Array) =>
    (await cdkConfirmDevice({ cdk: new Uint8Array(32), epoch, companyId }, peer)).sas;
  const code = await codeFor('12', 1, first);
  expect(code).toMatch(/^\d{6}$/);
  expect(await codeFor('13', 1, first)).not.toBe(code);
  expect(await codeFor('12', 2, first)).not.toBe(code);
  // Now the first device computes with the second's public key and must arrive at the same six
  // digits.
  globalThis.indexedDB = devices[0];
  expect(await codeFor('12', 1, second)).toBe(code);
});

/**
 * Leaves the given device selected when it returns; the test above relies on that.
 */
async function ensureDeviceKeyOn(device: IDBFactory) {
  globalThis.indexedDB = device;
  return (await ensureDeviceKey()).spki;
}

test('an invite opens with its link, in whichever form it was copied', async () => {
  const key = { cdk: new Uint8Array(32).fill(5), epoch: 2, companyId: '12' };
  const { id, fragment, wrapped } = await cdkCreateInvite(key);
  const secret = invitePart(fragment, 'k');
  // The bare fragment, a full link, both parameters and the secret alone must all do. Under the
  // name "key" the secret isn't recognised.
  for (const text of [
    fragment,
    `https://x.example/invite.html${fragment}`,
    `#i=${id}&k=${secret}`,
    `k=${secret}`,
  ])
    expect(await cdkAcceptInvite(text, wrapped)).toEqual(key.cdk);
  expect(invitePart(fragment, 'i')).toBe(id);
  await expect(cdkAcceptInvite(`#key=${secret}`, wrapped)).rejects.toThrow('INVITE_SECRET_MISSING');
});

test('a new epoch goes to the devices that have a key', async () => {
  const { spki } = await generateDeviceKey();
  // The second device has no public key and is left out. The third has no id and goes by its place
  // in the list given, "2", not by its place among the results.
  const { epoch, wraps } = await cdkRotateEpoch(3, [{ id: 'a', pub: spki }, { id: 'b' }, { pub: spki }]);
  expect(epoch).toBe(4);
  expect(wraps.map(({ id }) => id)).toEqual(['a', '2']);
});
