import { beforeEach, expect, test, vi } from 'vitest';
import { type FakeNativePort, type FakePlatform, fakePlatform } from '../../../tests/fakes/platform';

// Here, so that no test waits for the code to be compiled.
await import('./token-status');

const FINGERPRINT = 'AB'.repeat(32);
const CERTIFICATE = {
  certificate: 'present',
  tax_id: 'VATEG-123456789',
  organization: ' شركة النيل ',
  not_after: 'Dec 22 08:49:46 2028 GMT',
  tries_left: 3,
  cert_sha256: FINGERPRINT,
  min_pin_len: 6,
};
const statusWith = (certificate: object) => ({
  ok: true,
  pin_saved: true,
  stdout: JSON.stringify(certificate),
});

let fake: FakePlatform;
beforeEach(() => {
  fake = fakePlatform();
});

/** The module as a worker that has just started has it. */
async function freshWorker() {
  vi.resetModules();
  (await import('../../shared/platform')).usePlatform(fake);
  return { ...(await import('./token-status')), ...(await import('./client')) };
}

function answerWith(answer: object) {
  fake.native.onRequest = (_request, port) => port.answer(answer);
}

test('tells of the token, and of its tax id only the end', async () => {
  answerWith(statusWith(CERTIFICATE));
  const { runStatus, readCertTaxId } = await freshWorker();
  const status = await runStatus();
  expect(status).toEqual({
    ok: true,
    pin_saved: true,
    summary: 'الفلاشة: شركة النيل — رقم ضريبي ***789 — تنتهي Dec 22 08:49:46 2028 GMT · محاولات 3',
    company: 'شركة النيل',
    tax_last3: '789',
    not_after: 'Dec 22 08:49:46 2028 GMT',
    tries_left: 3,
    cert_sha256: FINGERPRINT.toLowerCase(),
    min_pin_len: 6,
    max_pin_len: 16,
  });
  expect(await readCertTaxId()).toEqual({ ok: true, tax: '123456789' });
});

test.each([
  ['Specified native messaging host not found.', 'HOST_NOT_INSTALLED', 'تطبيق التوقيع غير مثبّت على الجهاز'],
  ['Access to the specified native messaging host is forbidden.', 'HOST_FORBIDDEN', 'القارئ غير متصل'],
  [undefined, 'HOST_DISCONNECTED', 'القارئ غير متصل'],
])('a port that closes with %j', async (text, error, summary) => {
  fake.native.onRequest = (_request, port) => port.close(text);
  const { runStatus } = await freshWorker();
  expect(await runStatus()).toEqual({ ok: false, error, summary });
});

test('an answer without a token is no failure of the application', async () => {
  answerWith({ ok: false, error: 'No USB Token reader found', stdout: 'not JSON' });
  const { runStatus, readCertTaxId } = await freshWorker();
  expect(await runStatus()).toEqual({ ok: false, summary: 'القارئ غير متصل', pin_saved: false });
  expect(await readCertTaxId()).toEqual({ ok: false, error: 'No USB Token reader found' });
});

test('pages that ask at once share one request', async () => {
  answerWith(statusWith(CERTIFICATE));
  const { runStatus } = await freshWorker();
  const [first, second] = await Promise.all([runStatus(), runStatus()]);
  expect(second).toBe(first);
  expect(fake.native.requests).toHaveLength(1);
});

test('while the token signs it is left alone, also by a worker that has not read it yet', async () => {
  let signing: FakeNativePort | undefined;
  fake.native.onRequest = (request, port) => {
    if ('digests' in (request as object)) signing = port;
    else port.answer(statusWith(CERTIFICATE));
  };
  const first = await freshWorker();
  const signature = first.callNative({ digests: [] });
  expect(await first.runStatus()).toEqual({ ok: true, busy: true, summary: 'جاري التوقيع…' });
  signing!.answer({});
  await signature;
  expect(await first.runStatus()).toMatchObject({ company: 'شركة النيل' });

  const second = await freshWorker();
  void second.callNative({ digests: [] });
  expect(await second.runStatus()).toMatchObject({ company: 'شركة النيل', cached: true, busy: true });
  expect(fake.native.requests.filter((request) => 'cmd' in (request as object))).toHaveLength(1);
});

test('forgetting the saved PIN tells when it failed', async () => {
  const { forgetSavedPin } = await freshWorker();
  answerWith({ ok: false, pin_saved: true });
  expect(await forgetSavedPin()).toEqual({ ok: false, error: 'FORGET_FAILED', pin_saved: true });
  answerWith({ ok: true });
  expect(await forgetSavedPin()).toEqual({ ok: true, error: '', pin_saved: false });
});
