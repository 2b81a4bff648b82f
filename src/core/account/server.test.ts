import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakePlatform } from '../../../tests/fakes/platform';
import { usePlatform } from '../../shared/platform';
import { apiCall, askAsAccount, askServer, FETCH_TIMEOUT_MS } from './server';

/** Answers nothing at all under /silent, the beginning of a body under /half, and under /echo what it was sent. */
const server = createServer((request, response) => {
  if (request.url?.endsWith('/half')) response.writeHead(200).write('{"ok":', () => response.destroy());
  if (request.url?.endsWith('/echo')) {
    response.writeHead(200, { 'Content-Type': 'image/PNG; charset=binary' });
    request.pipe(response);
  }
  if (request.url?.endsWith('/moved')) response.writeHead(302, { Location: '/elsewhere' }).end();
});

beforeEach(async () => {
  usePlatform(fakePlatform());
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  const { port } = server.address() as AddressInfo;
  const { fetch } = globalThis;
  vi.stubGlobal('fetch', (url: string, init: RequestInit) =>
    fetch(`http://127.0.0.1:${port}${new URL(url).pathname}`, init),
  );
});
afterEach(async () => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  server.closeAllConnections();
  await new Promise((closed) => server.close(closed));
});

test.each([
  ['with a token', () => apiCall('silent', 'token', {})],
  ['without one', () => askServer('silent')],
])('a server that never answers ends the wait, %s', async (_name, ask) => {
  const timeout = AbortSignal.timeout.bind(AbortSignal);
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => timeout(ms / 100));
  expect(await ask()).toEqual({ network: true, detail: expect.any(String), isTimeout: true });
  expect(AbortSignal.timeout).toHaveBeenCalledWith(FETCH_TIMEOUT_MS);
});

test('a body that breaks off leaves its status', async () => {
  expect(await askServer('half')).toEqual({ status: 200, body: null });
});

test('files go up in a form and come down whole; one that breaks off is none', async () => {
  const form = new FormData();
  form.append('image', new Blob([new Uint8Array([0, 255, 128])], { type: 'image/png' }), 'a.png');
  const answer = await askAsAccount('echo', 'token', form, { file: true });
  expect(answer).toMatchObject({ status: 200, file: { mime: 'image/png' } });
  const bytes = Buffer.from(('file' in answer && answer.file?.bytes) || []);
  expect(bytes.toString('latin1')).toMatch(
    /name="image"; filename="a\.png"\r\nContent-Type: image\/png\r\n\r\n\0ÿ\x80\r\n/,
  );
  expect(await askAsAccount('half', 'token', undefined, { file: true })).toMatchObject({ network: true });
});

test('a token does not follow a redirect', async () => {
  expect(await apiCall('moved', 'token', {})).toMatchObject({ network: true });
});
