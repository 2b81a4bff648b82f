import { createHash, createPublicKey } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { AccountServer } from './account-server/account-server';
import { AndroidApp } from './android-app';
import { selfSigned } from './certificate';
import { CoreTaxPortal } from './core-taxation/core-tax-portal';
import { Odoo } from './odoo';
import { SigningApp } from './signing-app/signing-app';
import type { Answer, System, WorldRequest } from './system';
import { TaxPortal } from './tax-portal/tax-portal';
import { WooShop } from './woo-shop';

/**
 * Everything outside the extension, played by stand-ins: the systems on the network, served over
 * HTTPS on one loopback port and told apart by host name, and the signing application.
 * A new system is a file of its own and one more line in `systems`.
 */
export class World {
  readonly taxPortal = new TaxPortal();
  readonly accountServer = new AccountServer();
  readonly odoo = new Odoo();
  readonly wooShop = new WooShop();
  readonly coreTaxPortal = new CoreTaxPortal();
  readonly androidApp = new AndroidApp();
  private readonly systems: readonly System[] = [
    this.taxPortal,
    this.taxPortal.gateway,
    this.taxPortal.identity,
    this.coreTaxPortal,
    this.coreTaxPortal.loginPage,
    this.accountServer,
    this.odoo,
    this.wooShop,
    this.androidApp,
  ];
  /** Every request to any host, those to unknown hosts included. */
  readonly requests: WorldRequest[] = [];

  private constructor(
    readonly signingApp: SigningApp,
    private readonly server: ReturnType<typeof createServer>,
    /** By this hash of its key a browser can be told to trust the world's certificate. */
    readonly keyHash: string,
  ) {}

  /** `folder` takes the files that the signing application works with; whoever made it removes it. */
  static async start(folder: string): Promise<World> {
    const [{ key, certificate }, signingApp] = await Promise.all([
      selfSigned('/CN=Stand-in world', 'ec'),
      SigningApp.install(join(folder, 'signing-app')),
    ]);
    const server = createServer({ key, cert: certificate });
    const publicKey = createPublicKey(certificate).export({ type: 'spki', format: 'der' });
    const world = new World(signingApp, server, createHash('sha256').update(publicKey).digest('base64'));
    server.on('request', (request, response) => void world.serve(request, response));
    await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
    return world;
  }

  get port(): number {
    return (this.server.address() as AddressInfo).port;
  }

  async close(): Promise<void> {
    this.server.closeAllConnections();
    await new Promise((closed) => this.server.close(closed));
  }

  private async serve(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    const request = await read(incoming);
    this.requests.push(request);
    const system = this.systems.find(({ hosts }) => hosts.includes(request.host));
    try {
      send(response, (await system?.answer(request)) ?? { status: 404, body: 'Not found' });
    } catch (error) {
      send(response, { status: 500, body: String(error) });
    }
  }
}

async function read(incoming: IncomingMessage): Promise<WorldRequest> {
  const chunks: Buffer[] = [];
  for await (const chunk of incoming) chunks.push(chunk as Buffer);
  const bytes = Buffer.concat(chunks);
  const text = bytes.toString();
  const url = new URL(incoming.url ?? '/', `https://${incoming.headers.host}`);
  return {
    host: url.host,
    method: incoming.method ?? 'GET',
    path: url.pathname,
    query: Object.fromEntries(url.searchParams),
    headers: incoming.headers,
    bytes,
    text,
    json: parsed(text),
    at: Date.now(),
  };
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

function send(response: ServerResponse, { status = 200, headers = {}, body = null }: Answer): void {
  const raw = typeof body === 'string' || Buffer.isBuffer(body);
  response.writeHead(status, {
    'Content-Type': raw ? 'text/plain; charset=utf-8' : 'application/json',
    ...headers,
  });
  response.end(raw ? body : JSON.stringify(body));
}
