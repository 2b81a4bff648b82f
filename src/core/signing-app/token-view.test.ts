import { expect, test } from 'vitest';
import type { HaltRecord } from '../sign-gate/halt';
import { expiryMs, formatExpiry } from './certificate-end';
import { tokenView } from './token-view';

const plugged = {
  ok: true,
  cert_sha256: 'a'.repeat(64),
  company: 'شركة النيل',
  tax_last3: '789',
  not_after: 'Dec 22 08:49:46 2098 GMT',
  tries_left: 3,
};
const halt = { code: 'PIN_VERIFY_FAILED', tries_left: 2, at: 1 };
const locked = { code: 'PIN_LOCKED', tries_left: null, at: 1 };

test.each<[string, unknown, HaltRecord | undefined, object]>([
  ['no answer yet', undefined, undefined, { state: 'loading' }],
  ['nothing came back', null, undefined, { state: 'app-off', app: { text: 'مش متصل' } }],
  [
    'the application is missing',
    { error: 'HOST_NOT_INSTALLED' },
    halt,
    { note: expect.stringContaining('مش متثبّت') },
  ],
  [
    'the application is off',
    { error: 'HOST_TIMEOUT' },
    undefined,
    { state: 'app-off', note: expect.stringContaining('مش بيرد') },
  ],
  [
    'a reader without a token',
    { ok: false, pin_saved: true },
    halt,
    { state: 'not-plugged', sub: 'القارئ غير متصل', pinSaved: true },
  ],
  [
    "a phone's reader by name",
    { ok: true, usb_reader: ' ACS <ACR39U> ' },
    undefined,
    { sub: 'القارئ متصل (ACS ACR39U) · في انتظار الفلاشة' },
  ],
  ['a reader without a usable name', { ok: true, usb_reader: '<>' }, undefined, { sub: 'القارئ غير متصل' }],
  [
    'a token',
    plugged,
    undefined,
    {
      state: 'ready',
      sub: 'شركة النيل · متركّبة في الجهاز',
      tax: '***789',
      exp: '22 ديسمبر 2098',
      expBad: false,
      tries: '3',
    },
  ],
  [
    'a certificate that is over',
    { ...plugged, not_after: 'Dec 22 08:49:46 2020 GMT' },
    undefined,
    { state: 'expired', expBad: true, noteBad: true },
  ],
  [
    'a certificate that can not be read',
    { ok: true, cert_sha256: '' },
    undefined,
    { state: 'ready', exp: '—' },
  ],
  [
    'a certificate that has ended',
    { ...plugged, not_after: 'Jan 2 00:00:00 2020 GMT' },
    undefined,
    { expBad: true },
  ],
  ['no tries left', { ...plugged, tries_left: 0 }, undefined, { state: 'locked', tries: '0', noteBad: true }],
  [
    'a lock that the halt tells of',
    { ...plugged, tries_left: null },
    locked,
    { state: 'locked', tries: '—' },
  ],
  ['a halt', plugged, halt, { state: 'halted', tries: '3', triesBad: true, noteBad: false }],
  ['a halt that knows the tries', { ...plugged, tries_left: null }, halt, { state: 'halted', tries: '2' }],
])('%s', (_name, answer, record, shown) => {
  expect(tokenView(answer, record)).toMatchObject(shown);
});

test('only the form that the signing application prints is read as an end', () => {
  expect(expiryMs(' December 22 08:49:46 2028 GMT ')).toBe(Date.UTC(2028, 11, 22, 8, 49, 46));
  for (const text of ['2028-12-22', 'Foo 22 08:49:46 2028 GMT', 'Dec 22 08:49:46 2028', undefined])
    expect(formatExpiry(text)).toBe('');
});
