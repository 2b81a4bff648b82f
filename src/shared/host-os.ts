import { fieldsOf, textOf } from './records';

export type HostOs = 'android' | 'windows' | 'linux' | 'macos';

/** What a browser tells of its system; client hints are absent in some. */
interface Identification {
  navigator?: { userAgentData?: { platform?: string }; platform?: string; userAgent?: string };
}

/** In this order: "darwin" contains "win", and Android calls itself Linux too. */
const NAMES: readonly [RegExp, HostOs][] = [
  [/android/i, 'android'],
  [/darwin/i, 'macos'],
  [/win/i, 'windows'],
  [/linux|ubuntu|debian|x11|cros|openbsd/i, 'linux'],
  [/mac/i, 'macos'],
];

/** The system that a text names; undefined where it names none. */
export function systemNamed(text: string): HostOs | undefined {
  return NAMES.find(([pattern]) => pattern.test(text))?.[1];
}

/**
 * The system that the owner's token is plugged into: the signing application knows best, then the
 * browser's platform information (`platformOs`), then what the browser says of itself.
 */
export function detectHostOs(win: unknown, host: unknown, platformOs = ''): HostOs {
  const answer = fieldsOf(host);
  const reported = textOf(fieldsOf(answer.host).os) || textOf(answer.os);
  const { userAgentData, platform, userAgent } = (win as Identification | null)?.navigator ?? {};
  const browser = [userAgentData?.platform, platform, userAgent].join(' ');
  return systemNamed(reported) ?? systemNamed(platformOs) ?? systemNamed(browser) ?? 'macos';
}

export function detectWindowsOs(win: unknown, host: unknown): boolean {
  return detectHostOs(win, host) === 'windows';
}

/** Whether the answer to "token-status" is the Android app's, from which nothing is signed or entered. */
export function isPhone(status: unknown): boolean {
  return systemNamed(textOf(fieldsOf(fieldsOf(status).host).os)) === 'android';
}
