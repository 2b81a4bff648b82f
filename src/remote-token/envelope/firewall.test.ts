/*
 * Pins down the request firewall with a fixed clock: the error for each bad field, and how long an
 * accepted nonce has to be remembered. `check` lays changes over one valid request, so a case
 * differs from it only in the fields it names.
 */
import { expect, test } from 'vitest';
import { freshNonces, validateDigestSignPayload } from './firewall';

const NOW = 1_800_000_000_000;
const DIGEST = 'a'.repeat(64);
const request = { op: 'sign_digests', ts: NOW, nonce: '0123456789abcdef', digests: [DIGEST] };
const check = (changes: object, nonces = {}) =>
  validateDigestSignPayload({ ...request, ...changes }, nonces, NOW);

// The first case breaks two rules and so fixes their order; its empty `pin` counts because the
// key's presence is enough. A missing `ts` is read as 0, and 'soon' becomes NaN, which fails the
// window comparison.
test.each([
  ['FORBIDDEN_PAYLOAD_FIELD', { pin: '', op: 'shell' }],
  ['FORBIDDEN_OPERATION', { op: 'sign' }],
  ['TIMESTAMP_OUT_OF_WINDOW', { ts: undefined }],
  ['TIMESTAMP_OUT_OF_WINDOW', { ts: NOW - 120_001 }],
  ['TIMESTAMP_OUT_OF_WINDOW', { ts: 'soon' }],
  ['INVALID_NONCE', { nonce: '0123456789abcde' }],
  ['INVALID_DIGEST_BATCH_SIZE', { digests: [] }],
  ['INVALID_DIGEST_BATCH_SIZE', { digests: Array(51).fill(DIGEST) }],
  ['NON_SHA256_DIGEST_REJECTED', { digests: [DIGEST, DIGEST.toUpperCase()] }],
])('refuses with %s: %o', (error, changes) => {
  const nonces = {};
  expect(check(changes, nonces)).toEqual({ ok: false, error });
  // A refused request must not use up its nonce.
  expect(nonces).toEqual({});
});

test.each([[null], [[request]], ['text']])('refuses what is no record: %o', (payload) => {
  expect(validateDigestSignPayload(payload, {}, NOW)).toEqual({ ok: false, error: 'PAYLOAD_NOT_OBJECT' });
});

test('takes fifty digests at the edge of the window, once for as long as the clock would let them in', () => {
  const digests = Array(50).fill(DIGEST);
  const nonces = {};
  const ahead = { digests, ts: NOW + 120_000 };
  expect(check(ahead, nonces)).toEqual({ ok: true, digests });
  // The request is dated NOW + 120,000 and so stays timely until NOW + 240,000. Its nonce, stored
  // at NOW, is then exactly two windows old and still kept; a millisecond later both are over.
  const later = NOW + 240_000;
  const again = validateDigestSignPayload({ ...request, ...ahead }, freshNonces(nonces, later), later);
  expect(again).toEqual({ ok: false, error: 'REPLAY_DETECTED' });
  expect(freshNonces(nonces, later + 1)).toEqual({});
});
