/*
 * Signs a document's digest with a freshly made certificate, then checks the signature against the
 * document itself and against an altered one.
 */
import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { selfSigned } from '../certificate';
import { cmsSigner } from './cms';
import { isSignedBy } from './verify';

test('openssl accepts a signature for its own document and for no other', async () => {
  const certificate = await selfSigned('/O=شركة/CN=Signer', 'rsa:2048');
  const document = Buffer.from('{"total":1140.00}\r\n');
  // The signer gets the digest alone, while the check below gets the whole document.
  const signature = cmsSigner(certificate)(createHash('sha256').update(document).digest());
  expect(await isSignedBy(certificate.certificate, signature, document)).toBe(true);
  expect(await isSignedBy(certificate.certificate, signature, Buffer.from('{"total":9140.00}'))).toBe(false);
});
