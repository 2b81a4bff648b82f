/*
 * Plays feed runs against a faked portal and account server through an outage, and checks that an
 * approved invoice is entered neither twice nor not at all. The first test swaps world.step, which
 * is handed a call's name and its effect, to start the failure at a chosen call. Five runs, a
 * restart of the device on the same world and two runs half a day apart follow before the calls
 * work again. The second test keeps the network up but has the gateway hide that it took a
 * submission.
 */
import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startDevice, startOwnDevice } from '../../tests/fakes/devices';
import { fakeRunWorld, type RunWorld } from '../../tests/fakes/run';
import { shopDocument } from '../../tests/fakes/shop-document';
import { newLogin } from '../../tests/world/tax-portal/login';

vi.mock('../shared/pause', () => ({ pause: async () => undefined }));

const MINUTE = 60_000;
/** The account server's are more than a run claims at once. */
const SERVED = Array.from({ length: 11 }, (_, index) => `INV-${String(index + 1).padStart(4, '0')}`);
const OWN = ['A-1', 'A-2'];

/**
 * Call names are a method, a space and a path, as in "GET /api/v1/documents/recent". Names of
 * another shape match neither this nor isOfServer, so such steps go on working in an outage.
 */
const isOfPortal = (name: string) => /^\w+ \/api\/v1/i.test(name);
const isOfServer = (name: string) => name.includes('/account/');
const badGateway = () => new Response('Bad gateway', { status: 502 });
/**
 * A Response without a status is a 200, so only its body shows that this is no answer of the API.
 */
const maintenance = () => new Response('<html>Maintenance</html>');
const noNetwork = () => {
  throw new TypeError('Failed to fetch');
};
const noAnswer = () => {
  throw new DOMException('No answer', 'TimeoutError');
};

/** What doesn't answer, and how. */
const OUTAGES = {
  'the internet': [(name: string) => isOfPortal(name) || isOfServer(name), noNetwork],
  'the portal': [isOfPortal, badGateway],
  'the portal, with a page in its place': [isOfPortal, maintenance],
  'the account server': [isOfServer, noAnswer],
  "the account server's gateway": [isOfServer, badGateway],
  'the login alone': [() => false, noNetwork],
} as const;

async function startWithInvoices(world: RunWorld) {
  const device = await startOwnDevice(world);
  // A test starts the device twice on one world. The invoices are laid only into an empty queue,
  // else the restart would add them again.
  for (const id of device.queue.items().length ? [] : OWN) {
    const document = shopDocument(id);
    await device.queue.put({ id, internal_id: id, doc_kind: 'invoice', source: 'woo', document });
    await device.queue.approve(id);
  }
  return device;
}

async function startServed(world: RunWorld) {
  // The queue numbers its items itself, and the check at the end needs them to be the eleven of
  // SERVED, INV-0001 to INV-0011.
  for (const _ of world.queue.items.length ? [] : SERVED) world.queue.add({ status: 'approved' });
  return startDevice(world);
}

const KEEPERS = {
  device: { start: startWithInvoices, numbers: OWN },
  server: { start: startServed, numbers: SERVED },
};

// Here, so that no test waits for the code to be compiled.
await startOwnDevice(fakeRunWorld());

beforeEach(() => {
  // Only the date is faked: real timers and promises go on, while runs see the time that the test
  // sets.
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test.each<[keyof typeof OUTAGES, at: string, login: 'stays' | 'ends', keeper: keyof typeof KEEPERS]>([
  ['the internet', 'GET /api/v1/documents/recent', 'stays', 'server'],
  ['the internet', 'POST /api/v1/documentsubmissions', 'ends', 'server'],
  ['the internet', 'PUT /api/v1/pipeline', 'stays', 'device'],
  ['the portal', 'PUT /api/v1/pipeline', 'stays', 'server'],
  ['the portal', 'POST /api/v1/documentsubmissions', 'stays', 'server'],
  ['the portal', 'GET /api/v1/documents/drafts', 'ends', 'device'],
  ['the portal, with a page in its place', 'PUT /api/v1/pipeline', 'stays', 'server'],
  ['the portal, with a page in its place', 'POST /api/v1/documentsubmissions', 'stays', 'server'],
  ['the account server', 'POST /account/', 'stays', 'server'],
  ['the account server', 'PUT /api/v1/pipeline', 'stays', 'device'],
  ["the account server's gateway", 'POST /api/v1/documentsubmissions', 'ends', 'server'],
  ["the account server's gateway", 'PUT /api/v1/pipeline', 'stays', 'device'],
  ['the login alone', 'PUT /api/v1/pipeline', 'ends', 'server'],
])(
  'a day without %s, from "%s" on, while the login %s: each approved invoice of the %s is entered once, by itself',
  async (outage, at, login, keeper) => {
    const { start, numbers } = KEEPERS[keeper];
    const [isOut, fail] = OUTAGES[outage];
    const world = fakeRunWorld();
    const { portal } = world;
    portal.sent.verdict = 'Valid';
    let device = await start(world);
    let hasBegun = false;
    // Before the outage a call simply has its effect. The call that starts it already fails, as
    // hasBegun is set ahead of the return. From then on a call that is out fails without having
    // its effect, except for that first submission: the portal keeps the invoices and the run sees
    // only the failure.
    world.step = async (name, effect) => {
      const isFirst = !hasBegun && name.startsWith(at);
      // A submission has arrived by then: only its answer is lost.
      const answer = !isOut(name) || (isFirst && name.includes('submissions')) ? await effect() : undefined;
      // After the effect, so that a submission which did arrive was still made under a valid
      // login.
      if (isFirst && login === 'ends') portal.login = null;
      hasBegun ||= isFirst;
      return hasBegun && isOut(name) ? fail() : (answer ?? effect());
    };
    const runAfter = async (minutes: number) => {
      vi.setSystemTime(Date.now() + minutes * MINUTE);
      // The portal's page renews the login that it has.
      if (portal.login) portal.login = newLogin();
      await device.run('feed');
    };
    for (let count = 0; count < 5; count++) await runAfter(5);
    // Without this a row whose call is never made would pass with no outage at all.
    expect(hasBegun).toBe(true);
    device.end();
    device = await start(world);
    for (let count = 0; count < 2; count++) await runAfter(12 * 60);

    world.step = (_name, effect) => effect();
    portal.login = newLogin();
    for (let count = 0; count < 3; count++) await runAfter(5);
    const entered = portal.sent.all.map(({ internalId }) => internalId);
    // The count finds an invoice entered twice, the set one that is missing or foreign.
    expect([entered.length, new Set(entered)]).toEqual([numbers.length, new Set(numbers)]);
  },
);

test('the portal takes invoices for a day and never says so: each is entered once, by itself', async () => {
  const world = fakeRunWorld();
  const { sent, gateway } = world.portal;
  Object.assign(sent, { verdict: 'Valid', lagMs: 15 * MINUTE });
  const device = await startDevice(world);
  // own() lets the gateway take the submission as usual; its answer is then replaced by a 502.
  gateway.override(/documentsubmissions/, (_request, own) => {
    own();
    return { status: 502 };
  });
  // One invoice comes ahead of each of the first seven runs. The other five, from minute 40 to
  // minute 60, bring none and must not send an earlier one again.
  for (let count = 0; count < 12; count++) {
    if (count < 7) world.queue.add({ status: 'approved' });
    vi.setSystemTime(Date.now() + 5 * MINUTE);
    world.portal.login = newLogin();
    await device.run('feed');
  }
  const entered = sent.all.map(({ internalId }) => internalId);
  expect([entered.length, new Set(entered).size, device.lost()]).toEqual([7, 7, []]);
});
