import { randomUUID } from 'node:crypto';
import { vi } from 'vitest';
import { ACCOUNT_SERVER, TAX_PORTAL } from '../../src/shared/settings';
import { AccountServer } from '../world/account-server/account-server';
import type { InvoiceQueue } from '../world/account-server/invoice-queue';
import type { System } from '../world/system';
import { loginRecord } from '../world/tax-portal/login';
import { TaxPortal } from '../world/tax-portal/tax-portal';
import { atRightTime } from './clock';
import { fetchFrom } from './outside';
import { type FakePlatform, fakePlatform } from './platform';

/** Everything that a run meets, in memory: storage, a logged-in portal tab, the queue and a token with a saved PIN. */
export interface RunWorld {
  platform: FakePlatform;
  portal: TaxPortal;
  account: AccountServer;
  /** The account server's invoice queue. */
  queue: InvoiceQueue;
  /** The signing application's status. */
  token: object;
  /** While set, it signs nothing and gives this reason. */
  signError: string;
  /** The page that the portal's tab shows; another text is another page. */
  page: string;
  /**
   * Stands before every write, every request and every script for the portal's page; a test may end the
   * worker there by never resolving. The page's own requests go on without it.
   */
  step: (name: string, effect: () => Promise<unknown>) => Promise<unknown>;
}

/**
 * Call `usePlatform(world.platform)` of the modules under test. A second device of the company gets the portal
 * and the account server of the first.
 */
export function fakeRunWorld({
  portal = new TaxPortal(),
  account = accountServer(),
  sources = [],
}: Partial<Pick<RunWorld, 'portal' | 'account'>> & { sources?: readonly System[] } = {}): RunWorld {
  const platform = fakePlatform();
  const world: RunWorld = {
    platform,
    portal,
    account,
    queue: account.invoices,
    token: { ...STATUS },
    signError: '',
    page: 'page',
    step: (_name, effect) => effect(),
  };
  const { local } = platform.storage;
  Object.assign(local.records, {
    quorvalen_sync_token: account.token,
    quorvalen_consent_v2: { agreed: true, at: 1 },
  });
  const { set } = local;
  local.set = async (records: Record<string, unknown>) => {
    await world.step(`write ${Object.keys(records)}`, () => set(records));
  };

  platform.tabs.open = [{ id: 1, url: `${TAX_PORTAL.origin}/`, active: true }];
  vi.stubGlobal('localStorage', {
    length: 1,
    key: () => 'USER_DATA',
    getItem: () => world.portal.login && loginRecord(world.portal.login),
  });
  Object.assign(platform.scripting, {
    insertCSS: async () => undefined,
    executeScript: async ({ target, func, args }: Injection) => {
      const { page } = world;
      if (target.documentIds?.includes(page) === false) throw new Error('No document with that id.');
      const { op, path = '' } = args[0] as { op?: string; path?: string };
      const result = await world.step(`script ${op} ${path}`.trim(), async () => func(args[0]));
      return [{ documentId: page, result }];
    },
  });

  const ask = fetchFrom([world.portal.gateway, world.account, ...sources]);
  vi.stubGlobal('fetch', async (address: string, request: RequestInit = {}) => {
    const name = `${request.method ?? 'GET'} ${new URL(address).pathname}`;
    return world.step(name, () => atRightTime(() => ask(address, request)));
  });

  platform.native.onRequest = (request, port) => {
    const { cmd, digests } = request as { cmd?: string; digests?: string[] };
    const signed = world.signError
      ? { ok: false, error: world.signError }
      : { ok: true, cms: digests?.map(cmsOf) };
    const answer = digests ? signed : world.token;
    world.step(`application ${cmd ?? 'sign'}`, async () => answer).then(port.answer, () => port.close());
  };
  return world;
}

/** It refuses the workers of earlier worlds: one may still be asking, and would leave its company's key here. */
function accountServer(): AccountServer {
  const token = `${ACCOUNT_SERVER.tokenPrefix}${randomUUID().replaceAll('-', '')}`;
  return Object.assign(new AccountServer(), { token });
}

interface Injection {
  target: { documentIds?: string[] };
  func: (given: unknown) => unknown;
  args: [unknown];
}

const STATUS = {
  ok: true,
  pin_saved: true,
  stdout: JSON.stringify({ certificate: 'present', tax_id: '123456789', tries_left: 5 }),
};

/** What the stand-in portal takes for a signature: bytes that hold the digest. */
const cmsOf = (digest: string) => Buffer.from(digest, 'hex').toString('base64');
