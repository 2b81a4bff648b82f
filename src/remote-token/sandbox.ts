/*
 * Runs one signing exchange in memory with the same envelope and payload checks that real requests
 * pass through. The client wraps a request, an altered copy of it has to fail, and then the host
 * opens the true one, checks it, signs its digest and wraps the answer for the client to open. A
 * step that fails rejects the whole run.
 */
import { utf8 } from '../localfirst/crypto/ciphers';
import { fromBase64, randomHex, sha256Hex, toBase64 } from '../shared/bytes';
import { derivePairAesKey, openEnvelope, type RtEnvelope, wrapEnvelope } from './envelope/envelope';
import { validateDigestSignPayload } from './envelope/firewall';
import { ECDSA, generateDeviceIdentity, webCrypto } from './envelope/identity';
import type { SandboxResult } from './messages';

/** A whole exchange between two devices that exist for it alone: no relay, no token. Fails when any part does. */
export async function runLiveSandboxRoundTrip(): Promise<SandboxResult> {
  const startedAt = Date.now();
  const pairId = `rtp_sandbox_${randomHex(6)}`;
  const [host, client] = await Promise.all([generateDeviceIdentity(), generateDeviceIdentity()]);
  // Each side combines its own private key with the other's public one. Both arrive at the same
  // secret for this pair id, so what one wraps the other can open.
  const clientKey = await derivePairAesKey(client.ecdhPrivJwk, host.ecdhSpki, pairId);
  const hostKey = await derivePairAesKey(host.ecdhPrivJwk, client.ecdhSpki, pairId);

  const line = `QUORVALEN-SANDBOX-TEST-INVOICE|INV-TEST-001|EGP|28250.00|${startedAt}`;
  const digestHex = await sha256Hex(utf8(line));
  const nonce = randomHex(16);
  const request = await wrapEnvelope({
    aesKey: clientKey,
    signPrivJwk: client.ecdsaPrivJwk,
    pairId,
    role: 'client_req',
    payload: {
      op: 'sandbox_ping',
      ts: Date.now(),
      nonce,
      taxRin: '100200300',
      digests: [digestHex],
      summary: [{ invNo: 'INV-SANDBOX-001', buyer: 'شركة اختبار تشفيري', total: '28,250.00 EGP' }],
    },
  });
  const openOnHost = (envelope: RtEnvelope) =>
    openEnvelope({
      envelope,
      aesKey: hostKey,
      verifySpkiB64: client.ecdsaSpki,
      pairId,
      expectedRole: 'client_req',
    });
  // Turns the outcome into a boolean, so the expected rejection doesn't end the run. The throw
  // comes after it, where this handler can't swallow it.
  const opensAltered = await openOnHost(altered(request)).then(
    () => true,
    () => false,
  );
  if (opensAltered) throw new Error('TAMPER_DETECTION_FAILED');
  // The empty map means that no nonce has been seen before, so this request can't count as a
  // replay.
  const verdict = validateDigestSignPayload(await openOnHost(request), {});
  if (!verdict.ok) throw new Error(`SANDBOX_FIREWALL_ERR:${verdict.error}`);

  const response = await wrapEnvelope({
    aesKey: hostKey,
    signPrivJwk: host.ecdsaPrivJwk,
    pairId,
    role: 'host_resp',
    payload: {
      ok: true,
      ts: Date.now(),
      nonce,
      digests: verdict.digests,
      signatures: [await signedBy(host.ecdsaPrivJwk, digestHex)],
    },
  });
  const answer = await openEnvelope({
    envelope: response,
    aesKey: clientKey,
    verifySpkiB64: host.ecdsaSpki,
    pairId,
    expectedRole: 'host_resp',
  });
  // One digest went out, so exactly one signature must come back. `tamperBlocked` can be plainly
  // true, since an altered envelope that opened has thrown above. A run within a single
  // millisecond counts as 1, not 0.
  return {
    ok: answer.ok === true && Array.isArray(answer.signatures) && answer.signatures.length === 1,
    durationMs: Math.max(Date.now() - startedAt, 1),
    digestHex,
    cipherBytes: JSON.stringify(request).length,
    hostFingerprint: host.fingerprint,
    clientFingerprint: client.fingerprint,
    tamperBlocked: true,
  };
}

/** The same envelope with its first encrypted byte turned over. */
function altered(envelope: RtEnvelope): RtEnvelope {
  const bytes = fromBase64(envelope.ciphertext)!;
  // XOR with 0xff flips all eight bits, 0x0f to 0xf0 for instance, so the byte differs whatever it
  // was.
  bytes[0]! ^= 0xff;
  return { ...envelope, ciphertext: toBase64(bytes) };
}

/** Stands in for the token. */
async function signedBy(privateJwk: JsonWebKey, digestHex: string): Promise<string> {
  const key = await webCrypto().importKey('jwk', privateJwk, ECDSA, false, ['sign']);
  // Signs the hex digits as text, not the 32 bytes that they spell.
  const signature = await webCrypto().sign({ name: 'ECDSA', hash: 'SHA-256' }, key, utf8(digestHex));
  return toBase64(new Uint8Array(signature));
}
