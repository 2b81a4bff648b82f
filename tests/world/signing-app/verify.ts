/*
 * Writes the signature, data and certificate into a fresh temporary folder, runs `openssl cms
 * -verify` on them and turns its exit into a boolean.
 */
import { execFile } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Asks openssl, which knows nothing of this project, whether a CMS (base64) signs exactly these bytes. */
export function isSignedBy(certificate: string, signature: string, data: Buffer): Promise<boolean> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvalen-verify-'));
  const file = (name: string, content: Buffer | string) => {
    writeFileSync(join(folder, name), content);
    return join(folder, name);
  };
  // The data goes in separately through `-content`, as for a detached signature. The certificate
  // is passed as the CA, so a self-signed one can end its own chain.
  const parts = [
    ...['-in', file('signature.der', Buffer.from(signature, 'base64'))],
    ...['-content', file('data', data)],
    ...['-CAfile', file('certificate.pem', certificate)],
  ];
  return new Promise((resolve) => {
    execFile(
      'openssl',
      [
        'cms',
        '-verify',
        '-binary',
        '-inform',
        'DER',
        '-purpose',
        'any',
        '-out',
        join(folder, 'out'),
        ...parts,
      ],
      (error) => {
        // An error covers a failed check and an openssl that can't be started; both resolve to
        // false, and the promise never rejects.
        rmSync(folder, { recursive: true, force: true });
        resolve(!error);
      },
    );
  });
}
