/*
 * Runs envelopes between a host, a client and a stranger with real keys and checks what opens and
 * what is refused. `wrap` acts as the client and `open` as the host, so each derives the AES key
 * from its own private half and the other's public one. The one envelope made before the tests is
 * shared: cases copy it with a changed field and leave it as it is.
 */
import { beforeAll, expect, test } from 'vitest';
import { fromBase64, toBase64 } from '../../shared/bytes';
import { derivePairAesKey, openEnvelope, type RtEnvelope, wrapEnvelope } from './envelope';
import { type DeviceIdentity, generateDeviceIdentity } from './identity';

const PAIR = 'rtp_1';
let [host, client, stranger] = [] as unknown as DeviceIdentity[];
let envelope: RtEnvelope;

beforeAll(async () => {
  // The numbers only set how many identities are made; the generator takes no arguments.
  [host, client, stranger] = await Promise.all([1, 2, 3].map(generateDeviceIdentity));
  envelope = await wrap();
});

/**
 * Another `signer` changes the signature alone: the AES key still comes from the client's ECDH
 * key, so only the signature check can tell the stranger.
 */
async function wrap(signer = client!, pairId = PAIR) {
  const aesKey = await derivePairAesKey(client!.ecdhPrivJwk, host!.ecdhSpki, pairId);
  const payload = { text: 'بصمة' };
  return wrapEnvelope({ aesKey, signPrivJwk: signer.ecdsaPrivJwk, pairId, role: 'client_req', payload });
}

async function open(
  given: object,
  { role = 'client_req' as 'client_req' | 'host_resp', from = client! } = {},
) {
  return openEnvelope({
    envelope: given,
    aesKey: await derivePairAesKey(host!.ecdhPrivJwk, from.ecdhSpki, PAIR),
    verifySpkiB64: from.ecdsaSpki,
    pairId: PAIR,
    expectedRole: role,
  });
}

/**
 * Flips the lowest bit of one byte. `set` takes no negative index, so -1 in 30 bytes becomes 29.
 */
const flipped = (text: string, at: number) => {
  const bytes = fromBase64(text)!;
  bytes.set([bytes.at(at)! ^ 1], at < 0 ? bytes.length + at : at);
  return toBase64(bytes);
};

test('the other device reads what was wrapped, in either alphabet of base64', async () => {
  expect(await open(envelope)).toEqual({ text: 'بصمة' });
  const written = Object.entries(envelope).map(([name, value]) => [
    name,
    typeof value === 'string' && name !== 'alg'
      ? value.replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '')
      : value,
  ]);
  expect(await open(Object.fromEntries(written))).toEqual({ text: 'بصمة' });
  expect(client!.fingerprint).toMatch(/^([0-9A-F]{4}-){3}[0-9A-F]{4}$/);
});

// The code shows which check stopped the envelope. The 11-byte vector would break the signature
// too, but its length is checked first, and `rtp_2` is properly signed yet stops at the associated
// data.
test.each<[what: string, code: string, alter: () => object | Promise<object>]>([
  ['another version', 'UNSUPPORTED_E2EE_ENVELOPE', () => ({ ...envelope, v: '1' })],
  ['another pair', 'AAD_BINDING_MISMATCH', () => wrap(client, 'rtp_2')],
  ['a short vector', 'MALFORMED_CIPHERTEXT', () => ({ ...envelope, iv: toBase64(new Uint8Array(11)) })],
  [
    'a changed first byte',
    'ECDSA_SIGNATURE_INVALID',
    () => ({ ...envelope, ciphertext: flipped(envelope.ciphertext, 0) }),
  ],
  [
    'a changed last byte',
    'ECDSA_SIGNATURE_INVALID',
    () => ({ ...envelope, ciphertext: flipped(envelope.ciphertext, -1) }),
  ],
  ["another device's signature", 'ECDSA_SIGNATURE_INVALID', () => wrap(stranger)],
])('%s does not open: %s', async (_, code, alter) => {
  await expect(open(await alter())).rejects.toThrow(code);
});

test('an envelope can not be sent back to where it came from', async () => {
  await expect(open(envelope, { role: 'host_resp' })).rejects.toThrow('AAD_BINDING_MISMATCH');
});
