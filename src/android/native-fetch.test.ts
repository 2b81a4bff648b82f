import { expect, test, vi } from 'vitest';
import { fromBase64 } from '../shared/bytes';
import { ACCOUNT_SERVER, PUBLIC_SITE } from '../shared/settings';
import type { AndroidBridge } from './bridge';
import { nativeFetch } from './native-fetch';

const SUPPORT = `${ACCOUNT_SERVER.origin}/account/api/suite/support.php`;

function app() {
  const asked: string[][] = [];
  const bridge = { httpRequestAsync: (...given: string[]) => void asked.push(given) };
  const webView = vi.fn(async () => new Response('web view'));
  return { asked, webView, ...nativeFetch(bridge as unknown as AndroidBridge, webView) };
}

test.each([
  [SUPPORT, true],
  [`${PUBLIC_SITE}/news.json`, true],
  [`${PUBLIC_SITE}.evil.example/`, false],
  [`${ACCOUNT_SERVER.origin}/account/login.php`, false],
  [SUPPORT.replace('https', 'http'), false],
  ['/data/codes.json', false],
])('%s goes through the app: %s', async (address, isForApp) => {
  const { asked, webView, fetch } = app();
  void fetch(address);
  await expect.poll(() => asked.length).toBe(isForApp ? 1 : 0);
  expect(webView).toHaveBeenCalledTimes(isForApp ? 0 : 1);
});

test('a form arrives with all its parts, and the answer as the server gave it', async () => {
  const { asked, fetch, answered } = app();
  const form = new FormData();
  form.append('title', 'سؤال "مهم"');
  form.append('image', new File([new Uint8Array([0, 255, 13, 10])], 'screenshot.png', { type: 'image/png' }));
  const headers = { Authorization: 'Bearer x', 'content-type': 'text/plain' };
  const response = fetch(SUPPORT, { method: 'POST', headers, body: form });
  await expect.poll(() => asked.length).toBe(1);
  const [id, method, address, headersJson, body] = asked[0]!;
  expect([method, address]).toEqual(['POST', SUPPORT]);
  const arrived = await new Response(fromBase64(body!), { headers: JSON.parse(headersJson!) }).formData();
  expect(arrived.get('title')).toBe('سؤال "مهم"');
  const image = arrived.get('image') as File;
  expect([image.name, image.type]).toEqual(['screenshot.png', 'image/png']);
  expect([...new Uint8Array(await image.arrayBuffer())]).toEqual([0, 255, 13, 10]);

  answered(id!, JSON.stringify({ status: 409, headers: { 'X-A': 'b' }, bodyBase64: btoa('{"ok":false}') }));
  const answer = await response;
  expect([answer.status, answer.headers.get('x-a')]).toEqual([409, 'b']);
  expect(await answer.json()).toEqual({ ok: false });
});

test('a request that the app leaves hanging ends by its limit', async () => {
  const { asked, fetch, answered } = app();
  const hanging = fetch(SUPPORT, { signal: AbortSignal.timeout(20) });
  await expect(hanging).rejects.toMatchObject({ name: 'TimeoutError' });
  // Too late for anybody.
  answered(asked[0]![0]!, '{}');
});

test.each([
  ['{"network":true,"error":"offline"}', 'offline'],
  ['{"status":200,"bodyBase64":"?"}', 'no base64'],
  ['not JSON', 'JSON'],
])('the answer %s fails', async (json, message) => {
  const { asked, fetch, answered } = app();
  const response = fetch(SUPPORT);
  await expect.poll(() => asked.length).toBe(1);
  answered(asked[0]![0]!, json);
  await expect(response).rejects.toThrow(message);
});
