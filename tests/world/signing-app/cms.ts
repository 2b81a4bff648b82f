/*
 * Puts together a detached CMS signature from DER pieces. The key and certificate are read once in
 * cmsSigner; the function it returns wraps each digest with the current time in attributes, signs
 * those attributes and nests the result with the certificate.
 */
import { createHash, createPrivateKey, createPublicKey, sign, X509Certificate } from 'node:crypto';
import type { Certificate } from '../certificate';
import { integer, nothing, objectId, octets, sequence, set, tagged, utcTime } from './der';

const DATA = objectId('1.2.840.113549.1.7.1');
const SIGNED_DATA = objectId('1.2.840.113549.1.7.2');
const CONTENT_TYPE = objectId('1.2.840.113549.1.9.3');
const MESSAGE_DIGEST = objectId('1.2.840.113549.1.9.4');
const SIGNING_TIME = objectId('1.2.840.113549.1.9.5');
const SHA256 = sequence(objectId('2.16.840.1.101.3.4.2.1'), nothing);
const RSA = sequence(objectId('1.2.840.113549.1.1.1'), nothing);

/** Signs documents known only by their SHA-256 digest; each result is a detached CMS in base64. */
export function cmsSigner({ key, certificate }: Certificate): (digest: Buffer) => string {
  const privateKey = createPrivateKey(key);
  const { raw } = new X509Certificate(certificate);
  // The PKCS #1 form holds just the bare RSA key, which is what the usual SHA-1 key identifier is
  // taken over.
  const publicKey = createPublicKey(certificate).export({ type: 'pkcs1', format: 'der' });
  const signer = tagged(0x80, createHash('sha1').update(publicKey).digest());

  return (digest) => {
    const attributes = set(
      sequence(CONTENT_TYPE, set(DATA)),
      sequence(SIGNING_TIME, set(utcTime(new Date()))),
      sequence(MESSAGE_DIGEST, set(octets(digest))),
    );
    // The signature covers the attributes as a set; inside the message they carry another tag.
    const signature = sign('sha256', attributes, privateKey);
    // Only the first byte, the tag, is replaced. Length and content stay as they were signed.
    const inMessage = Buffer.concat([Buffer.from([0xa0]), attributes.subarray(1)]);
    const signerInfo = sequence(integer(3), signer, SHA256, inMessage, RSA, octets(signature));
    // The data type stands without content, which makes the signature detached. Version 3 goes
    // with a signer named by key identifier.
    const signedData = sequence(integer(3), set(SHA256), sequence(DATA), tagged(0xa0, raw), set(signerInfo));
    return sequence(SIGNED_DATA, tagged(0xa0, signedData)).toString('base64');
  };
}
