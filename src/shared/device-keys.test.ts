/*
 * Tests the key store on an in-memory IndexedDB, which the first import installs as the global
 * one.
 */
import 'fake-indexeddb/auto';
import { expect, test } from 'vitest';
import { deviceKeys } from './device-keys';

const makeKey = () => crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt']);

test('callers that come at once get one and the same key, also from another context', async () => {
  const page = deviceKeys<string>('keys', 'keys');
  const worker = deviceKeys<string>('keys', 'keys');
  // Both callers may find nothing stored and make a key of their own. The write transactions run
  // one after the other, so the second finds the first one's key and gives that back instead of
  // its own.
  const got = await Promise.all([
    page.ensure('company', async () => 'of the page'),
    worker.ensure('company', async () => 'of the worker'),
  ]);
  expect(new Set(got).size).toBe(1);
  expect(await page.get('company')).toBe(got[0]);
});

test('keeps the key object itself until it is deleted', async () => {
  const keys = deviceKeys<CryptoKey>('crypto-keys', 'keys');
  await keys.ensure('login', makeKey);
  expect(await keys.get('login')).toMatchObject({ extractable: false, usages: ['encrypt'] });
  await keys.del('login');
  expect(await keys.get('login')).toBeUndefined();
});
