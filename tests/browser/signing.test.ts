import { createHash } from 'node:crypto';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type DigestTable, KEY_DIGESTS } from '../../src/core/sign-gate/digest-table';
import { KEY_HALTED } from '../../src/core/sign-gate/halt';
import { SIGN_BUTTON, type SignatureAnswer } from '../../src/portal/sign-messages';
import { WORKING_STATE } from '../world/signing-app/state';
import { isSignedBy } from '../world/signing-app/verify';
import { openBrowser, type TestBrowser } from './harness';

/** Unlike anything else, so that a search for it finds nothing but leaks. */
const PIN = 'Zq7!kP2x~W';
const WRONG_PIN = 'Wr0ng#9vT';

let browser: TestBrowser;
let portal: Page;
let app: Page;
let earlierRequests = 0;

beforeAll(async () => {
  browser = await openBrowser();
  // Linked, so that whatever the extension reports is sent.
  await browser.store({ quorvalen_sync_token: browser.world.accountServer.token });
  portal = await browser.openPortal();
  await portal.evaluate(
    (id) => document.body.insertAdjacentHTML('beforeend', `<b id="${id}">sign</b>`),
    SIGN_BUTTON,
  );
  app = await browser.openPage('app.html');
});
afterAll(() => browser.close());

beforeEach(async () => {
  browser.world.signingApp.set({ ...WORKING_STATE, pin: PIN });
  await tell('clear-halt');
  earlierRequests = browser.world.signingApp.signRequests.length;
});

/** The requests of this test that reached the signing application. */
const sent = () => browser.world.signingApp.signRequests.slice(earlierRequests);
const badge = async () => (await browser.worker()).evaluate(() => chrome.action.getBadgeText({}));

/** A message of the extension's main page. */
function tell(type: string, fields = {}): Promise<unknown> {
  return app.evaluate((message) => chrome.runtime.sendMessage(message), { type, ...fields });
}

const arm = (pin = PIN) => tell('arm-pin', { pin });

let documents = 0;
/** New documents, each with the digest that stands for it. */
function write(count: number) {
  return Array.from({ length: count }, () => {
    const data = Buffer.from(`document ${++documents}`);
    return { data, digest: createHash('sha256').update(data).digest('hex') };
  });
}

/** Presses, asks for signatures as the portal's page does, and waits for the answer to these digests. */
async function sign(documents: { digest: string }[]): Promise<SignatureAnswer> {
  await portal.locator(`b#${SIGN_BUTTON}`).click();
  return portal.evaluate(
    (digests) =>
      new Promise<SignatureAnswer>((answered) => {
        addEventListener('message', function listen({ data }) {
          if (data.source !== 'quorvalen-signature' || String(data.digests) !== String(digests)) return;
          removeEventListener('message', listen);
          answered(data);
        });
        postMessage({ source: 'quorvalen-sign', digests }, location.origin);
      }),
    documents.map(({ digest }) => digest),
  );
}

test('a hundred documents are one request and one PIN, and each signature is its own', async () => {
  const batch = write(100);
  await arm();
  const { signatures } = await sign(batch);
  expect(sent()).toMatchObject([{ digests: batch.map(({ digest }) => digest) }]);
  expect(browser.world.signingApp.state.pinPresentations).toBe(1);
  const { certificate } = browser.world.signingApp.certificate;
  const verified = [0, 1, 99].map((place) =>
    isSignedBy(certificate, String(signatures[place]), batch[place]!.data),
  );
  expect(await Promise.all(verified)).toEqual([true, true, true]);

  await browser.killWorker();
  expect((await sign(batch)).signatures).toEqual(signatures);
  expect(sent()).toHaveLength(1);
});

test('a wrong PIN is presented once and stops signing until its owner has looked', async () => {
  const batch = write(2);
  await arm(WRONG_PIN);
  expect(await sign(batch)).toMatchObject({ error: 'PIN_VERIFY_FAILED', halted: true, tries_left: 2 });
  expect(await badge()).toBe('!');
  expect(await arm()).toMatchObject({ ok: false, error: 'HALTED' });
  expect(await sign(write(1))).toMatchObject({ error: 'HALTED' });
  expect(browser.world.signingApp.state.pinPresentations).toBe(1);

  expect(await tell('clear-halt')).toEqual({ ok: true });
  expect(await badge()).toBe('');
  await arm();
  expect(await sign(batch)).toMatchObject({ error: '' });
});

test('after a lost answer the documents are free only once its owner has looked', async () => {
  const batch = write(2);
  browser.world.signingApp.set({ diesAfterReading: true });
  await arm();
  expect(await sign(batch)).toMatchObject({ error: 'HOST_OUTCOME_UNKNOWN', halted: true });
  browser.world.signingApp.set({ diesAfterReading: false });
  expect(await sign(batch)).toMatchObject({ error: 'HALTED' });
  expect(sent()).toHaveLength(1);

  await tell('clear-halt');
  await arm();
  expect(await sign(batch)).toMatchObject({ error: '' });
});

test('a worker that dies while the token signs leaves a digest that halts instead of signing again', async () => {
  const batch = write(1);
  browser.world.signingApp.set({ delayMs: 60_000 });
  await arm();
  const cutOff = sign(batch);
  await expect.poll(sent, { timeout: 20_000 }).toHaveLength(1);
  await browser.killWorker();
  expect(await cutOff).toMatchObject({ error: 'EXTENSION_UNAVAILABLE' });
  await arm();
  expect(await sign(batch)).toMatchObject({ error: 'IN_FLIGHT' });

  const table = (await browser.stored())[KEY_DIGESTS] as DigestTable;
  table[batch[0]!.digest]!.at -= 120_000;
  await browser.store({ [KEY_DIGESTS]: table });
  expect(await sign(batch)).toMatchObject({ error: 'HALTED' });
  expect(await browser.stored()).toHaveProperty([KEY_HALTED, 'code'], 'HOST_OUTCOME_UNKNOWN');
  expect(sent()).toHaveLength(1);
});

test('of two requests at once that share a document one signs', async () => {
  const batch = write(3);
  browser.world.signingApp.set({ delayMs: 300 });
  await arm();
  const replies = await Promise.all([sign(batch.slice(0, 2)), sign(batch.slice(1))]);
  expect(replies.map(({ error }) => error)).toEqual(['', 'IN_FLIGHT']);
  expect(sent()).toHaveLength(1);
});

test('no PIN is left behind', async () => {
  await browser.ring('quorvalen-account-refresh');
  const reports = () => browser.world.requests.filter(({ method }) => method === 'POST');
  await expect.poll(reports).not.toEqual([]);
  await browser.killWorker();
  // The search does find what is stored.
  expect(browser.profileFilesWith(KEY_DIGESTS)).not.toEqual([]);
  for (const pin of [PIN, WRONG_PIN]) {
    expect(browser.profileFilesWith(pin)).toEqual([]);
    expect(browser.console.filter((line) => line.includes(pin))).toEqual([]);
    expect(reports().filter(({ text }) => text.includes(pin))).toEqual([]);
  }
});
