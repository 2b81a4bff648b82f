import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type PageCall, qvPortal } from '../../src/portal/calls/page-call';
import { TAX_PORTAL } from '../../src/shared/settings';
import { sentDocument } from '../world/tax-portal/gateway/sent-documents';
import { newLogin } from '../world/tax-portal/login';
import { openBrowser, type TestBrowser } from './harness';

let browser: TestBrowser;
let page: Page;

beforeAll(async () => {
  browser = await openBrowser();
});
afterAll(() => browser.close());

beforeEach(async () => {
  const { taxPortal } = browser.world;
  taxPortal.login = newLogin();
  taxPortal.namedGateway = TAX_PORTAL.gatewayOrigin;
  taxPortal.sent.all = [sentDocument('INV-1')];
  page = await browser.openPortal();
  browser.world.requests.length = 0;
  return () => page.close();
});

const call = (given: PageCall) =>
  page.evaluate(qvPortal, { apiHost: TAX_PORTAL.gatewayOrigin, domain: TAX_PORTAL.domain, ...given });
const recent = () => call({ op: 'fetch', path: '/api/v1/documents/recent?InternalId=INV-1' });
const hostsAsked = () => browser.world.requests.map(({ host }) => host);

/** Puts a login into the page as the portal's script would; what is left out is not there. */
const keepLogin = (area: 'localStorage' | 'sessionStorage', key: string, record: object) =>
  page.evaluate(
    ({ area, key, text }) => {
      localStorage.clear();
      window[area].setItem(key, text);
    },
    { area, key, text: JSON.stringify(record) },
  );

test("a call goes out with the page's own login, and nothing of it comes back", async () => {
  const answer = await recent();
  expect(answer).toMatchObject({ status: 200, text: '', body: { result: [{ internalId: 'INV-1' }] } });
  const session = await call({ op: 'session' });
  expect(session).toMatchObject({ state: 'ok', taxRin: '123456789', branches: null });
  expect(JSON.stringify([answer, session])).not.toContain('portal-token');
});

const seconds = () => Math.floor(Date.now() / 1000);
const payload = (exp: number) => `x.${btoa(JSON.stringify({ exp, sub: '??>' })).replace(/=+$/, '')}.y`;
test.each<[string, () => Parameters<typeof keepLogin>, object]>([
  [
    'one that ends within the minute',
    () => ['localStorage', 'USER_DATA', { access_token: 't', expires_at: seconds() + 58 }],
    { state: 'expired' },
  ],
  [
    "one whose end only the token tells, under the session's own key",
    () => ['sessionStorage', 'oidc.user:portal', { access_token: payload(seconds() + 20) }],
    { state: 'expired' },
  ],
  [
    'one without any end, as a part of the record',
    () => ['localStorage', 'USER_DATA', { user: { access_token: 't', profile: { tax_rin: '100-200-300' } } }],
    { state: 'ok', exp: 0, taxRin: '100200300' },
  ],
  ['none', () => ['localStorage', 'other', { access_token: 't' }], { state: 'no_token' }],
])('a login is read as it stands: %s', async (_name, login, expected) => {
  await keepLogin(...login());
  expect(await call({ op: 'session' })).toMatchObject(expected);
  if (!('taxRin' in expected)) {
    expect(await recent()).toMatchObject(expected);
    expect(hostsAsked()).toEqual([]);
  }
});

test('the login goes to no host but a gateway of the tax authority', async () => {
  for (const named of ['https://evil.example', 'https://eta.gov.eg.evil.example', 'http://api.eta.gov.eg']) {
    await page.evaluate((address) => {
      Object.assign(window, { REACT_APP_PublicGatewayApiBaseURL: address });
    }, named);
    expect(await recent(), named).toMatchObject({ status: 200 });
  }
  expect(new Set(hostsAsked())).toEqual(new Set([new URL(TAX_PORTAL.gatewayOrigin).host]));

  browser.world.requests.length = 0;
  for (const path of [
    '/api/v2/documents/recent',
    '/api/v1/documents/a b',
    '/api/v1/a\nb',
    '//evil.example/api/v1/',
  ])
    expect(await call({ op: 'fetch', path }), path).toEqual({ status: 0, error: 'BAD_REQUEST' });
  expect(hostsAsked()).toEqual([]);
});

test('a file arrives byte for byte', async () => {
  const bytes = Array.from({ length: 70_000 }, (_, index) => (index * 7 + (index >> 8)) % 256);
  await call({
    op: 'fetch',
    method: 'POST',
    path: '/api/v1/receiptbulksubmissions',
    multipart: true,
    zipBytes: bytes,
  });
  const sent = browser.world.requests.find(({ method }) => method === 'POST')!;
  expect(sent.text).toContain('name="bulkSubmission"; filename="receipts.zip"');
  expect(sent.bytes.includes(Buffer.from(bytes))).toBe(true);
});

test('answers that are no JSON, and none at all, are told apart', async () => {
  const { gateway } = browser.world.taxPortal;
  const restores = [
    gateway.override(/recent$/, { body: '<p>'.repeat(200_000) }),
    gateway.override(/drafts$/, { status: 502, body: '<p>'.repeat(1000) }),
  ];
  const answers = [await recent(), await call({ op: 'fetch', path: '/api/v1/documents/drafts' })];
  for (const restore of restores) restore();
  expect(answers.map((answer) => (answer as { text: string }).text.length)).toEqual([400_000, 300]);
  await page.context().setOffline(true);
  expect(await recent()).toMatchObject({ network: true });
  await page.context().setOffline(false);
});
