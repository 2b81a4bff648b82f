/*
 * Runs the checklist over a table of situations and compares the result in a compact form. A row
 * starts from one of two base inputs, NEW or READY, and changes only what it is about. told()
 * folds the view into one string, and the same view then goes to waitsForWorld. Two further tests
 * cover a rejected token and the diagnostics text that is built from the same input and view.
 */
import { expect, test } from 'vitest';
import { type ChecklistInput, type ChecklistView, view, waitsForWorld } from './checklist';
import { diagnostics } from './diagnostics';

/**
 * 64 characters, as long as a SHA-256 fingerprint in hex; the 'cd' in some rows is just another
 * value that doesn't match it.
 */
const SHA = 'ab'.repeat(32);
/**
 * The end lies in 2099 so that the certificate doesn't count as expired while the tests are in
 * use.
 */
const TOKEN = {
  ok: true,
  company: 'شركة النيل',
  tax_last3: '789',
  not_after: 'Dec 22 08:49:46 2099 GMT',
  tries_left: 3,
  cert_sha256: SHA,
};
const ACCOUNT = { linked: true, email: 'mona@nile.example', checked_at: 1 } as const;
const LOCK = { code: 'PIN_LOCKED', tries_left: 0, at: 1 };

/**
 * With host undefined the checklist is still loading, which differs from null, where the answer
 * came back empty.
 */
const NEW: ChecklistInput = {
  pinned: null,
  host: undefined,
  account: null,
  halted: null,
  welcome: {},
  wrongSha: '',
};
/**
 * All four steps are done here, so a row that spoils one value shows what that value alone
 * changes.
 */
const READY: ChecklistInput = {
  ...NEW,
  pinned: true,
  host: TOKEN,
  account: ACCOUNT,
  welcome: { certOk: SHA },
};

/**
 * The letters stand in the order of the step numbers, not in the order the owner takes them.
 */
const LETTERS = { done: 'D', current: 'C', pending: 'p', todo: '-' };
const told = ({ steps, minutes, host }: ChecklistView) =>
  [steps.map(({ state }) => LETTERS[state]).join(''), minutes, host].join(' ');

/**
 * An expectation reads as states, open minutes and host. For 'pDC- 4 ok', step 2 is done and steps
 * 1, 3 and 4 are open, which adds up to 1 + 1 + 2 = 4 minutes.
 */
const cases: [what: string, input: ChecklistInput, told: string, waits: boolean][] = [
  ['nothing known yet', NEW, 'pC-- 6 loading', false],
  ['no answer at all', { ...NEW, host: null }, 'pC-- 6 off', true],
  ['no application', { ...NEW, host: { ok: false, error: 'HOST_NOT_INSTALLED' } }, 'pC-- 6 missing', true],
  [
    'an application of another extension',
    { ...NEW, host: { error: 'HOST_FORBIDDEN' } },
    'pC-- 6 forbidden',
    true,
  ],
  ['an application that hangs', { ...NEW, host: { error: 'HOST_TIMEOUT' } }, 'pC-- 6 off', true],
  ['an application without a token', { ...NEW, host: { ok: false } }, 'pDC- 4 ok', true],
  ['a token to confirm', { ...NEW, host: TOKEN }, 'pDC- 4 ok', false],
  ['another token than the confirmed one', { ...READY, welcome: { certOk: 'cd' } }, 'DDCD 1 ok', false],
  ['a locked token', { ...READY, host: { ...TOKEN, tries_left: 0 } }, 'DDCD 1 ok', false],
  ['a halt that says locked', { ...READY, halted: LOCK }, 'DDCD 1 ok', false],
  ['no token while locked', { ...READY, host: { ok: true }, halted: LOCK }, 'DDCD 1 ok', false],
  [
    'an expired certificate',
    { ...READY, host: { ...TOKEN, not_after: 'Dec 22 08:49:46 2019 GMT' } },
    'DDCD 1 ok',
    false,
  ],
  ['a phone without an account', { ...NEW, host: { ok: true, host: { os: 'android' } } }, 'pD-C 4 ok', true],
  ['an end that nobody can read', { ...READY, host: { ...TOKEN, not_after: '2019' } }, 'DDDD 0 ok', false],
  [
    'a certificate without fingerprint',
    { ...READY, host: { ...TOKEN, cert_sha256: '' } },
    'DDCD 1 ok',
    false,
  ],
  ['no account', { ...READY, account: null }, 'DDDC 2 ok', true],
  ['only the icon left', { ...READY, pinned: false }, 'CDDD 1 ok', false],
  ['everything', READY, 'DDDD 0 ok', false],
];

test.each(cases)('%s', (_what, input, expected, waits) => {
  const checklist = view(input);
  expect(told(checklist)).toBe(expected);
  expect(waitsForWorld(checklist, input.halted ?? undefined)).toBe(waits);
});

// certWrong needs the rejected fingerprint to equal the one plugged in, so a different token is
// not held to that answer.
test('a token that the owner rejected is told from the next one', () => {
  expect(view({ ...NEW, host: TOKEN, wrongSha: SHA }).certWrong).toBe(true);
  expect(view({ ...NEW, host: TOKEN, wrongSha: 'cd' }).certWrong).toBe(false);
});

test('the diagnostics say what is wrong and nothing about the owner', () => {
  const report = (input: ChecklistInput) => diagnostics(input, view(input), '0.1.12', '2026-12-25T10:00:00Z');
  // The lower-case text and the brackets after the code must vanish. Comparing the full list of
  // lines also proves that the company and the email in READY stay out.
  const text = report({ ...READY, halted: { ...LOCK, code: 'PIN_LOCKED <mona>' } });
  expect(text.split('\n')).toEqual([
    'Quorvalen diagnostics',
    'time: 2026-12-25T10:00:00Z',
    'extension: 0.1.12',
    'chrome_pinned: yes',
    'host: connected',
    'flash: plugged',
    'flash_confirmed: yes',
    'pin_tries_left: 3',
    'pin_saved: no',
    'halted: PIN_LOCKED',
    'account_linked: yes',
    'steps_done: 4/4',
  ]);
  // The view only says 'off' for a timeout, while the report keeps the more exact code.
  expect(report({ ...NEW, host: { error: 'HOST_TIMEOUT' } })).toContain('host: HOST_TIMEOUT\n');
  // Without a certificate no pin_tries_left line is expected anywhere, and an unanswered host
  // falls back to the view's own word.
  expect(report(NEW)).toMatch(/chrome_pinned: unknown\nhost: loading\nflash: not_plugged/);
});
