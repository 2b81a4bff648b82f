import { counted } from './arabic-count';
import { normalizePinBounds, PIN_MAX, PIN_MIN, type PinBounds } from './pin-bounds';
import { fieldsOf } from './records';
import { asText } from './text';

/**
 * A token takes printable ASCII only, but its owner may be typing with an Arabic keyboard layout.
 * These rules turn what was typed into what the token takes; they hold for every PIN field.
 */
export const MIN = PIN_MIN;
export const MAX = PIN_MAX;
export const HINT =
  'الرقم السري بالحروف والأرقام الإنجليزي بس — لو الكيبورد عربي بنكتب الزرار الإنجليزي اللي عليه.';
export const PATTERN = patternFor(null);

/** The lengths that the token asks for, as a status answer or a bounds record gives them; else 4 to 16. */
export function bounds(token: unknown): PinBounds {
  const { min_pin_len, max_pin_len, min, max } = fieldsOf(token);
  const stated = normalizePinBounds({ min_pin_len: min_pin_len ?? min, max_pin_len: max_pin_len ?? max });
  return stated ?? { min: MIN, max: MAX };
}

/** What is said of a PIN that is too short or too long for the token. */
export function lengthText(token: unknown): string {
  const { min, max } = bounds(token);
  return `الرقم السري من ${min} لـ ${counted(max, ['خانة واحدة', 'خانتين', 'خانات', 'خانة'])}.`;
}

export function patternFor(token: unknown): RegExp {
  const { min, max } = bounds(token);
  return new RegExp(`^[!-~]{${min},${max}}$`);
}

export function isValid(pin: unknown, token: unknown): boolean {
  return typeof pin === 'string' && patternFor(token).test(pin);
}

export interface Cleaned {
  text: string;
  /** True when a character had no place in a PIN; an Arabic or Persian digit has one. */
  dropped: boolean;
}

export function clean(value: unknown): Cleaned {
  const typed = asText(value).replace(/[\u0660-\u0669\u06F0-\u06F9]/g, (digit) =>
    String(digit.charCodeAt(0) & 0xf),
  );
  const text = typed.replace(/[^!-~]/g, '');
  return { text, dropped: text.length < typed.length };
}

export function normalize(value: unknown): string {
  return clean(value).text;
}

/** The part of a key-down event that tells which character is meant. */
export interface KeyPress {
  key: string;
  /** The physical key, whatever the layout makes of it. */
  code: string;
  shiftKey: boolean;
  getModifierState?(name: string): boolean;
}

/** What the US English layout types with Shift on the keys 0 to 9. */
const SHIFTED_DIGITS = ')!@#$%^&*(';

/** What the US English layout types on the other keys, without and with Shift. */
const PUNCTUATION: Record<string, string> = {
  Minus: '-_',
  Equal: '=+',
  BracketLeft: '[{',
  BracketRight: ']}',
  Backslash: '\\|',
  Semicolon: ';:',
  Quote: `'"`,
  Comma: ',<',
  Period: '.>',
  Slash: '/?',
  Backquote: '`~',
};

/** The character that a key types into a PIN field; null for a key that types none. */
export function keyChar(press: KeyPress): string | null {
  if (/^[!-~]$/.test(press.key)) return press.key;
  const isNamedKey = /^[A-Za-z][A-Za-z0-9]+$/.test(press.key);
  if (isNamedKey && press.key !== 'Dead' && press.key !== 'Unidentified') return null;
  return usCharacter(press);
}

/** What the physical key types on the US English layout. */
function usCharacter(press: KeyPress): string | null {
  const { code, shiftKey } = press;
  const [, kind, name = ''] = /^(Key|Digit|Numpad)([A-Z0-9])$/.exec(code) ?? [];
  switch (kind) {
    case 'Key':
      return shiftKey === (press.getModifierState?.('CapsLock') ?? false) ? name.toLowerCase() : name;
    case 'Digit':
      return shiftKey ? SHIFTED_DIGITS.charAt(Number(name)) : name;
    case 'Numpad':
      // Without Num Lock the keypad moves the caret.
      return press.key.length === 1 ? name : null;
    default:
      return PUNCTUATION[code]?.charAt(shiftKey ? 1 : 0) ?? null;
  }
}
