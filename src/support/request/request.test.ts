/*
 * Checks what happens to a support request between typing and sending. Text is cleaned and then
 * masked, its length is judged on the result, and form parts are built from content that went
 * through both steps. System details come from the browser's own statements or from the user
 * agent. The tests call pure functions with table rows and share no changing state, so their order
 * is free.
 */
import { expect, test } from 'vitest';
import { buildFormData, buildReplyForm } from './bodies';
import { buildPayload, validate, validateReply } from './form';
import { systemInfo } from './system-info';
import { clean, redact } from './text';

// The second row holds five line breaks once carriage returns are normalised; they shrink to two,
// which keeps one empty line between paragraphs. On one line an invisible character becomes a
// space, across several lines it vanishes, so that it cannot split a word.
test.each([
  ['one line', false, ' فاتورة\r\n\tرقم\u202E 5 \u2028', 'فاتورة رقم 5'],
  ['several lines', true, 'أ\tب  \t\r\n\r\r\n\n\nج\u00AD\u2066د\uFEFF ', 'أ\tب\n\nجد'],
  ['joiners and marks', true, 'می\u200Cخواهم\u200F', 'می\u200Cخواهم\u200F'],
])('a text of %s is cleaned', (_what, multiline, typed, sent) => {
  expect(clean(typed, multiline)).toBe(sent);
});

// Near misses must survive: a prefix inside a longer word, in capitals or with a short tail, and
// ids that resemble keys. The invitation secrets are 43 characters long, here 8 × 5 + 3.
test.each([
  ['الرمز qvsyn_0123456789ab.~/= آخر', 'الرمز [محجوب] آخر'],
  ['bearer  abcdefghijkl', 'Bearer [محجوب]'],
  ['Authorization: Bearer qvapi_0123456789ab', 'Authorization: Bearer [محجوب]'],
  [
    'xqvsyn_0123456789ab QVSYN_0123456789ab qvsyn_short',
    'xqvsyn_0123456789ab QVSYN_0123456789ab qvsyn_short',
  ],
  ['مفتاحي QVN-74AG-KAY9-4WKG-TUD9-GPWZ-JPEL-BL ومش بيفتح', 'مفتاحي [محجوب] ومش بيفتح'],
  ['qvn 74ag kay9\n4wkg-tud9.gpwz jpel bl', '[محجوب]'],
  ['QVN74AGKAY94WKGTUD9GPWZJPELBL', '[محجوب]'],
  ['كود QVN-74AG-KAY9-4WKG-TUD9، و74AG-KAY9-4WKG-TUD9-GPWZ-JPEL-BL', 'كود [محجوب]، و[محجوب]'],
  [
    `https://account.quorvalen.example/invite.html#k=${'aB3_-'.repeat(8)}xyz&i=${'c'.repeat(43)}`,
    'https://account.quorvalen.example/invite.html#k=[محجوب]&i=[محجوب]',
  ],
  [`السر ${'aB3_-'.repeat(8)}xyz`, 'السر [محجوب]'],
  [
    'ملف (.qvnbackup) TAMPER_OR_WRONG_KEY للمستند F9D425P6DS7D8IU3J4K5L6M7N8 و550e8400-e29b-41d4-a716-446655440000',
    'ملف (.qvnbackup) TAMPER_OR_WRONG_KEY للمستند F9D425P6DS7D8IU3J4K5L6M7N8 و550e8400-e29b-41d4-a716-446655440000',
  ],
])('%s is sent as %s', (typed, sent) => {
  expect(redact(typed)).toBe(sent);
  // Masking must be stable, since sending validates content that `buildPayload` has already
  // masked.
  expect(redact(sent)).toBe(sent);
});

// The third row's details are 46 characters as typed, but the mask that replaces them has 7, below
// the minimum of 10. The last row's details are 999 × 2 + 2 = 2000, exactly the maximum.
test.each([
  ['ab😀', 'عشرة حروف.', {}],
  ['  \t\n\u0007', 'x'.repeat(2001), { title: 'short', details: 'long' }],
  ['😀'.repeat(80), `qvsyn_${'a'.repeat(40)}`, { details: 'short' }],
  ['😀'.repeat(81), `${'x '.repeat(999)}xx`, { title: 'long' }],
])('a request is judged by what is sent of it', (title, details, errors) => {
  expect(validate({ type: 'problem', title, details }).errors).toEqual(errors);
});

/**
 * An unknown page becomes `other`, while a Chrome version of five numbers is dropped, as four are
 * the limit.
 */
const SYSTEM = { page: 'dashboard', os: 'Windows 11', chrome: '131.0.6778.85.1' };
const PICTURE = { b64: btoa('\x89PNG'), mime: 'image/png', name: 'سر.png' };
const partsOf = (form: FormData | null) =>
  [...(form ?? [])].map(([name, value]) => [name, typeof value === 'string' ? value : value.name]);

test('a request has its parts in their order, and nothing that the server would refuse', () => {
  const content = buildPayload({ type: 'problem', title: 'أ\nب', details: 'تفاصيل كاملة' }, PICTURE);
  expect(partsOf(buildFormData(content, '0.1.12', SYSTEM))).toEqual([
    ['type', 'problem'],
    ['title', 'أ ب'],
    ['details', 'تفاصيل كاملة'],
    ['ext_version', '0.1.12'],
    ['page', 'other'],
    ['os', 'Windows 11'],
    ['image', 'screenshot.png'],
  ]);
  expect(partsOf(buildFormData({ ...content, image: null }, '0.1 beta', null)).map(([name]) => name)).toEqual(
    ['type', 'title', 'details'],
  );
  // A picture that cannot be decoded fails the whole form, so the request is not sent silently
  // without it.
  expect(
    buildFormData({ ...content, image: { b64: '*', mime: 'image/png', name: '' } }, '', null),
  ).toBeNull();
  expect(partsOf(buildReplyForm('a', ' تمام ', null))).toEqual([
    ['op', 'reply'],
    ['id', 'a'],
    ['body', 'تمام'],
  ]);
  // Three characters are typed, but one remains after cleaning, and a reply needs two.
  expect(validateReply('\u00ADأ ').error).toBe('short');
});

const MAC = 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) Chrome/131.0.0.0 Safari/537.36';
// A named platform outranks the user agent, so the Android row gets no name although its user
// agent says Linux. Windows counts as 11 from platform version 13 on.
test.each([
  ['Windows', '15.0.0', '', 'Windows 11'],
  ['Windows', '10.0.0', '', 'Windows 10'],
  ['Windows', '', '', 'Windows'],
  ['macOS', '14.5.0', MAC, 'macOS 14.5'],
  ['', '', MAC, 'macOS'],
  ['Chrome OS', '1', '', 'ChromeOS'],
  ['', '', 'Mozilla/5.0 (X11; Linux x86_64)', 'Linux'],
  ['Android', '14', 'Mozilla/5.0 (Linux; Android 10)', ''],
])('%s %s %s is called %s', (platform, platformVersion, ua, os) => {
  const given = {
    ua,
    uaData: { platform, platformVersion, fullVersion: 'x' },
    version: 'x y',
    email: 'a@b.c',
  };
  expect(systemInfo(given)).toMatchObject({
    os,
    chrome: ua === MAC ? '131.0.0.0' : '',
    ext: '',
    mail: 'a@b.c',
  });
});
