/*
 * Covers the PIN rules from end to end: which lengths a token allows, what is left of typed or
 * pasted text, and which character a key press stands for on a US English layout.
 */
import { describe, expect, test } from 'vitest';
import { bounds, clean, isValid, keyChar } from './pin-rules';

describe('the lengths of a PIN', () => {
  // With min_pin_len null, min is read instead and "6" counts as a number; 64 is above 63 and so
  // counts as not stated, which gives 6 to 16. A minimum above the maximum discards both.
  test.each([
    [{ min_pin_len: 6, max_pin_len: 12 }, 6, 12],
    [{ min_pin_len: 12, max_pin_len: 8 }, 4, 16],
    [{ min_pin_len: 20 }, 20, 63],
    [{ max_pin_len: 3 }, 1, 3],
    [{ min_pin_len: null, min: '6', max: 64 }, 6, 16],
    [{ min: 0, max: 5.5 }, 4, 16],
    ['none', 4, 16],
  ])('%j allows %i to %i characters', (token, min, max) => {
    expect(bounds(token)).toEqual({ min, max });
  });

  test('a PIN is checked against the lengths of its token', () => {
    const token = { min: 4, max: 24 };
    expect(isValid('x'.repeat(24), token)).toBe(true);
    expect(isValid('x'.repeat(25), token)).toBe(false);
    expect(isValid('12 34', token)).toBe(false);
    expect(isValid(1234, token)).toBe(false);
  });
});

// Arabic and Persian digits are converted one for one, so they don't count as dropped; spaces,
// tabs, letters outside ASCII and emoji do.
test.each([
  ['٠١٢٩۰۱۲۹', '01290129', false],
  ['Ab!~', 'Ab!~', false],
  ['12 34\t', '1234', true],
  ['سر12', '12', true],
  ['1😀2', '12', true],
  [null, '', false],
])('%j becomes %j', (typed, text, dropped) => {
  expect(clean(typed)).toEqual({ text, dropped });
});

describe('the character of a key press', () => {
  function press(key: string, code: string, held = '') {
    // The names of the held keys stand in one text, so "Shift CapsLock" answers yes to both.
    return keyChar({
      key,
      code,
      shiftKey: held.includes('Shift'),
      getModifierState: (name) => held.includes(name),
    });
  }

  // A printable ASCII key is taken as it is, so "q" on KeyA stays "q". Otherwise the physical key
  // decides, and Shift with Caps Lock cancel each other out for letters.
  test.each([
    ['an Arabic letter', 'ش', 'KeyA', '', 'a'],
    ['with Shift', 'ِ', 'KeyA', 'Shift', 'A'],
    ['with Caps Lock', 'ش', 'KeyA', 'CapsLock', 'A'],
    ['with both', 'ش', 'KeyA', 'Shift CapsLock', 'a'],
    ['two letters on one key', 'لا', 'KeyB', '', 'b'],
    ['an Arabic digit', '٣', 'Digit3', '', '3'],
    ['the symbol above an Arabic digit', '٪', 'Digit5', 'Shift', '%'],
    ['an Arabic letter on a punctuation key', 'ك', 'Semicolon', '', ';'],
    ['with Shift on a punctuation key', 'ّ', 'Backquote', 'Shift', '~'],
    ['an Arabic digit of the keypad', '٧', 'Numpad7', '', '7'],
    ["another layout's own character", 'q', 'KeyA', '', 'q'],
    ['a dead key', 'Dead', 'Quote', '', "'"],
    ['the space bar', ' ', 'Space', '', null],
    ['the keypad without Num Lock', 'Home', 'Numpad7', '', null],
    ['Backspace', 'Backspace', 'Backspace', '', null],
    ['an input method', 'Process', 'KeyA', '', null],
  ])('%s: %s on %s %s gives %s', (_case, key, code, held, character) => {
    expect(press(key, code, held)).toBe(character);
  });
});
