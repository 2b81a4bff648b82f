/*
 * Takes the output of the wrap functions and of a session apart byte by byte, and opens it with
 * keys derived by the helpers below, which share no code with the module under test. The other way
 * round, blobs put together here, or made by one session, go back through the module. Refusals are
 * told apart by their message: BAD_WRAP and BAD_SEAL mean that the form was wrong, while any other
 * rejection means that the form passed and decryption failed. One random data key serves all the
 * tests.
 */
import {
  createCipheriv,
  createDecipheriv,
  createHash,
  createHmac,
  createPublicKey,
  diffieHellman,
  generateKeyPairSync,
  hkdfSync,
  randomBytes,
} from 'node:crypto';
import { expect, test } from 'vitest';
import { openSession } from './session';
import {
  generateDeviceKey,
  inviteMaterial,
  recoveryStorageKey,
  unwrapForDevice,
  unwrapInvite,
  unwrapRecovery,
  wrapForDevice,
  wrapForInvite,
  wrapForRecovery,
} from './wraps';

/**
 * The stored formats, read and written by Node's own cryptography from their layout. Their letters and
 * labels stand here once more on purpose: what one version wrote, every later one must open.
 */

const CDK = randomBytes(32);

/**
 * The 32 bytes it returns serve as an AES-256 key or an HMAC key, matching the 256 bits that the
 * module derives for both. A salt given as a string counts as its UTF-8 bytes, as the company id
 * does in a session.
 */
function hkdf(ikm: Buffer, salt: Buffer | string, info: string): Buffer {
  return Buffer.from(hkdfSync('sha256', ikm, salt, info, 32));
}

/** An IV of 12 bytes, the encrypted bytes, a tag of 16. */
function decrypt(key: Buffer, blob: Buffer, ad: string): Buffer {
  // The tag has to be set before final(), which throws if the key, the associated data or a byte
  // differs.
  const cipher = createDecipheriv('aes-256-gcm', key, blob.subarray(0, 12));
  cipher.setAAD(Buffer.from(ad)).setAuthTag(blob.subarray(-16));
  return Buffer.concat([cipher.update(blob.subarray(12, -16)), cipher.final()]);
}

function encrypt(key: Buffer, plain: Buffer, ad: string): Buffer {
  const iv = randomBytes(12);
  const cipher = createCipheriv('aes-256-gcm', key, iv).setAAD(Buffer.from(ad));
  // The order of the list matters: the tag exists only once final() has run.
  return Buffer.concat([iv, cipher.update(plain), cipher.final(), cipher.getAuthTag()]);
}

test('a device opens a wrap with its private key alone, and opens what another program wrote', async () => {
  const device = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const spki = device.publicKey.export({ type: 'spki', format: 'der' });
  const wrap = Buffer.from(await wrapForDevice(CDK, spki));
  // 4 letters, 1 version byte, 2 of length, 91 of public key, 32 of salt, 12 of IV, 32 of
  // encrypted key and 16 of tag make 190.
  expect(wrap).toHaveLength(190);
  // 0x005b is 91, the length of a P-256 public key in SPKI form, high byte first; the key
  // therefore ends at 98 and the salt at 130.
  expect(wrap.subarray(0, 7)).toEqual(Buffer.from('QVWK\x01\x00\x5b', 'latin1'));
  const publicKey = createPublicKey({ key: wrap.subarray(7, 98), type: 'spki', format: 'der' });
  const shared = diffieHellman({ privateKey: device.privateKey, publicKey });
  const key = hkdf(shared, wrap.subarray(98, 130), 'quorvalen-device-wrap-key-v1');
  expect(decrypt(key, wrap.subarray(130), 'quorvalen-device-wrap-data-v1')).toEqual(CDK);

  // Now the roles are swapped: Node writes and the module reads. The private key made here can't
  // be exported, so Node works from the public half, and both sides still reach the same shared
  // secret.
  const ours = await generateDeviceKey();
  const recipient = createPublicKey({ key: Buffer.from(ours.spki), type: 'spki', format: 'der' });
  const salt = randomBytes(32);
  const theirs = hkdf(
    diffieHellman({ privateKey: device.privateKey, publicKey: recipient }),
    salt,
    'quorvalen-device-wrap-key-v1',
  );
  const written = Buffer.concat([
    Buffer.from('QVWK\x01\x00\x5b', 'latin1'),
    spki,
    salt,
    encrypt(theirs, CDK, 'quorvalen-device-wrap-data-v1'),
  ]);
  expect(Buffer.from(await unwrapForDevice(new Uint8Array(written), ours.privateKey))).toEqual(CDK);
});

test('an invite wrap opens with the secret of its link', async () => {
  const { secret } = inviteMaterial();
  // 32 bytes take 43 base64 digits once the single fill character is dropped.
  expect(secret).toMatch(/^[\w-]{43}$/);
  const wrap = Buffer.from(await wrapForInvite(CDK, secret));
  // 5 bytes of head, 32 of salt, 12 of IV and 48 of encrypted key with its tag.
  expect(wrap).toHaveLength(97);
  expect(wrap.toString('latin1', 0, 5)).toBe('QVWI\x01');
  const key = hkdf(Buffer.from(secret, 'base64url'), wrap.subarray(5, 37), 'quorvalen-invite-wrap-key-v1');
  expect(decrypt(key, wrap.subarray(37), 'quorvalen-invite-wrap-data-v1')).toEqual(CDK);
  expect(Buffer.from(await unwrapInvite(new Uint8Array(wrap), secret))).toEqual(CDK);
});

test('a recovery wrap opens with the recovery key itself', async () => {
  const rk = randomBytes(32);
  const wrap = Buffer.from(await wrapForRecovery(CDK, rk));
  expect(wrap).toHaveLength(65);
  expect(wrap.toString('latin1', 0, 5)).toBe('QVWR\x01');
  // The recovery key encrypts directly, with no derivation, so this format carries no salt and the
  // IV follows the head at 5.
  expect(decrypt(rk, wrap.subarray(5), 'quorvalen-recovery-wrap-data-v1')).toEqual(CDK);
  expect(Buffer.from(await unwrapRecovery(new Uint8Array(wrap), rk))).toEqual(CDK);
  expect(await recoveryStorageKey('12')).toBe(
    `qv_rk_${createHash('sha256').update('quorvalen-recovery-name-v1|12').digest('hex')}`,
  );
});

test('a wrap of another form is refused; one made for another key fails its authentication', async () => {
  const { privateKey, spki } = await generateDeviceKey();
  const wrap = await wrapForDevice(CDK, spki);
  const changed = (at: number, value: number) => wrap.map((byte, index) => (index === at ? value : byte));
  // In turn: a wrong letter, a wrong version, a length of 63 where 64 is the least, a length of
  // 0x015b or 347 where 256 is the most, and a blob one byte short of the 158 that head, key,
  // salt, IV and tag need.
  for (const bad of [changed(0, 0), changed(4, 2), changed(6, 63), changed(5, 1), wrap.slice(0, 157)])
    await expect(unwrapForDevice(bad, privateKey)).rejects.toThrow('BAD_WRAP');
  const other = await generateDeviceKey();
  // This demands a rejection as well as another message, so a wrap that opened would fail the test
  // too.
  await expect(unwrapForDevice(wrap, other.privateKey)).rejects.not.toThrow('BAD_WRAP');
  const invite = await wrapForInvite(CDK, inviteMaterial().secret);
  await expect(unwrapInvite(invite, inviteMaterial().secret)).rejects.not.toThrow('BAD_WRAP');
  await expect(unwrapInvite(invite, 'no secret')).rejects.not.toThrow('BAD_WRAP');
});

test('two devices with one key and company meet at the same names and open each other’s records', async () => {
  const [one, two] = await Promise.all([0, 1].map(() => openSession({ cdkRaw: CDK, companyId: '12' })));
  const nameKey = hkdf(CDK, '12', 'quorvalen-entry-name-key-v1');
  expect(await one!.keyH('queue', 'INV-1')).toBe(
    createHmac('sha256', nameKey).update('queue|INV-1').digest('hex'),
  );
  const fenceKey = hkdf(CDK, '12', 'quorvalen-fence-key-v1');
  const text = Buffer.from('doc|INV-1|invoice');
  expect(Buffer.from(await two!.fenceH(new Uint8Array(text)))).toEqual(
    createHmac('sha256', fenceKey).update(text).digest(),
  );

  const ad = new Uint8Array(Buffer.from('for the test'));
  const blob = await one!.seal(Buffer.from('plain'), ad);
  const state = hkdf(CDK, '12', 'quorvalen-state-key-v1');
  expect(blob[0]).toBe(1);
  // Past the version byte a sealed record has the layout that decrypt() reads: IV, encrypted
  // bytes, tag.
  expect(decrypt(state, Buffer.from(blob.slice(1)), 'for the test').toString()).toBe('plain');
  expect(Buffer.from(await two!.open(blob, ad)).toString()).toBe('plain');
  const secret = await one!.sealConn(Buffer.from('key'), ad);
  const connector = hkdf(CDK, '12', 'quorvalen-connector-key-v1');
  expect(decrypt(connector, Buffer.from(secret.slice(1)), 'for the test').toString()).toBe('key');

  expect(await two!.open(await one!.seal(new Uint8Array(), ad), ad)).toHaveLength(0);
  // Its first byte is the right version, so the length alone refuses it: even an empty record
  // takes 1 + 12 + 16 = 29 bytes.
  await expect(two!.open(new Uint8Array(28).fill(1), ad)).rejects.toThrow('BAD_SEAL');
  // The company id is the salt, so the same data key under another id derives another state key.
  const elsewhere = await openSession({ cdkRaw: CDK, companyId: '13' });
  await expect(elsewhere.open(blob, ad)).rejects.not.toThrow('BAD_SEAL');
  await expect(openSession({ cdkRaw: CDK, companyId: '' })).rejects.toThrow('COMPANY_ID_REQUIRED');
});
