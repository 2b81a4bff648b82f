import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakePlatform } from '../../../tests/fakes/platform';
import { usePlatform } from '../../shared/platform';
import { apiCall, askServer, FETCH_TIMEOUT_MS } from './server';

/** Answers nothing at all under /silent, and the beginning of a body under /half. */
const server = createServer((request, response) => {
  if (request.url?.endsWith('/half')) response.writeHead(200).write('{"ok":');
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
  const timeout = AbortSignal.timeout.bind(AbortSignal);
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => timeout(ms / 100));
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
  expect(await ask()).toEqual({ network: true, detail: expect.any(String) });
  expect(AbortSignal.timeout).toHaveBeenCalledWith(FETCH_TIMEOUT_MS);
});

test('a body that breaks off leaves its status', async () => {
  expect(await askServer('half')).toEqual({ status: 200, body: null });
});

test('a token does not follow a redirect', async () => {
  expect(await apiCall('moved', 'token', {})).toMatchObject({ network: true });
});
