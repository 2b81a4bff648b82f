/*
 * Has openssl write a new key and its self-signed certificate into a temporary folder, reads both
 * back as text and removes the folder.
 */
import { execFile } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';

export interface Certificate {
  /** Both in PEM form. */
  key: string;
  certificate: string;
}

/** Makes a key and a certificate that vouches for itself. `subject` is like "/O=Company/CN=Name". */
export async function selfSigned(subject: string, keyType: 'rsa:2048' | 'ec'): Promise<Certificate> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvalen-certificate-'));
  const [keyFile, certificateFile] = [join(folder, 'key.pem'), join(folder, 'certificate.pem')];
  // What follows -newkey: "rsa:2048" says all by itself, while "ec" needs its curve as a further
  // option.
  const kind = keyType === 'ec' ? ['ec', '-pkeyopt', 'ec_paramgen_curve:prime256v1'] : [keyType];
  try {
    await promisify(execFile)('openssl', [
      ...['req', '-x509', '-newkey', ...kind, '-nodes', '-days', '1000', '-utf8'],
      ...['-subj', subject, '-keyout', keyFile, '-out', certificateFile],
    ]);
    return { key: readFileSync(keyFile, 'utf8'), certificate: readFileSync(certificateFile, 'utf8') };
  } finally {
    // Runs after both files were read, and also when openssl fails; that error still reaches the
    // caller.
    rmSync(folder, { recursive: true, force: true });
  }
}
