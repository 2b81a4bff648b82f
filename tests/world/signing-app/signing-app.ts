import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'esbuild';
import { EXTENSION_KEY } from '../../../src/shared/settings';
import { type Certificate, selfSigned } from '../certificate';
import { changeState, readState, type SigningAppState, WORKING_STATE, writeState } from './state';

const HOST_NAME = 'com.kavro.eta_signer';

/** A request as the application noted it. Of a PIN it notes only the length. */
export interface SigningAppRequest {
  cmd?: string;
  op?: string;
  digests?: readonly string[];
  remember_pin?: boolean;
  pinLength?: number;
  at: number;
}

/**
 * The signing application, reached by the browser's real native messaging. The browser starts its program;
 * tests steer it and read what it got through files in its own folder.
 */
export class SigningApp {
  /** The file by which the browser knows the application. */
  private registration = '';

  private constructor(
    private readonly folder: string,
    readonly certificate: Certificate,
  ) {}

  static async install(folder: string): Promise<SigningApp> {
    mkdirSync(folder, { recursive: true });
    const program = join(folder, 'host.mjs');
    const [certificate] = await Promise.all([
      selfSigned('/C=EG/O=شركة الدلتا للتجارة والتوريدات/organizationIdentifier=VATEG-123456789', 'rsa:2048'),
      build({
        entryPoints: ['tests/world/signing-app/host.ts'],
        outfile: program,
        bundle: true,
        platform: 'node',
        format: 'esm',
      }),
    ]);
    writeFileSync(join(folder, 'certificate.json'), JSON.stringify(certificate), { mode: 0o600 });
    writeState(folder, WORKING_STATE);
    writeFileSync(join(folder, 'run'), `#!/bin/sh\nexec "${process.execPath}" "${program}" "${folder}"\n`, {
      mode: 0o755,
    });
    return new SigningApp(folder, certificate);
  }

  /** Lets the browser of this profile start the application for the extension. */
  offerTo(profile: string): void {
    const hosts = join(profile, 'NativeMessagingHosts');
    mkdirSync(hosts, { recursive: true });
    this.registration = join(hosts, `${HOST_NAME}.json`);
    this.reinstall();
  }

  /** Takes the application off the computer, as the browser sees it. */
  uninstall(): void {
    rmSync(this.registration);
  }

  reinstall(): void {
    writeFileSync(
      this.registration,
      JSON.stringify({
        name: HOST_NAME,
        description: 'Signs documents with the USB token',
        path: join(this.folder, 'run'),
        type: 'stdio',
        allowed_origins: [`chrome-extension://${EXTENSION_ID}/`],
      }),
    );
  }

  get state(): SigningAppState {
    return readState(this.folder);
  }

  set(changes: Partial<SigningAppState>): void {
    changeState(this.folder, changes);
  }

  get requests(): SigningAppRequest[] {
    const file = join(this.folder, 'requests.jsonl');
    if (!existsSync(file)) return [];
    return readFileSync(file, 'utf8')
      .split('\n')
      .filter(Boolean)
      .map((line) => JSON.parse(line));
  }

  get signRequests(): SigningAppRequest[] {
    return this.requests.filter((request) => request.digests);
  }
}

/** The browser derives an extension's id from its key: half the digest, written with the letters a to p. */
export const EXTENSION_ID = createHash('sha256')
  .update(Buffer.from(EXTENSION_KEY, 'base64'))
  .digest('hex')
  .slice(0, 32)
  .replace(/./g, (digit) => String.fromCharCode(97 + Number.parseInt(digit, 16)));
