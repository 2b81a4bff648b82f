/*
 * Feeds made-up browser and application answers to the detection to pin down which source wins and
 * what is left when a source names no system.
 */
import { expect, test } from 'vitest';
import { detectHostOs, type HostOs } from './host-os';

const browser = (userAgent: string, platform = '') => ({ navigator: { userAgent, platform } });
const MAC = browser('Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) Chrome/131', 'MacIntel');
const WINDOWS = browser('Mozilla/5.0 (Windows NT 10.0; Win64; x64) Chrome/131', 'Win32');
const PHONE = browser('Mozilla/5.0 (Linux; Android 14; Pixel 8) Chrome/131 Mobile', 'Linux armv8l');

/**
 * The sources contradict each other on purpose. "Plan 9" matches no pattern, so "cros" decides for
 * linux although the window is a Mac's; "darwin" must not be taken for the "win" that it contains.
 */
const cases: [what: string, window: unknown, host: unknown, platformOs: string, os: HostOs][] = [
  ['the application knows best', WINDOWS, { host: { os: 'darwin 24.1' } }, 'win', 'macos'],
  ['an old application says it outside its block', MAC, { os: 'Windows 11' }, 'mac', 'windows'],
  ['a name that tells nothing leaves it to the browser', MAC, { os: 'Plan 9' }, 'cros', 'linux'],
  ['a phone that also calls itself Linux', PHONE, null, '', 'android'],
  ['Windows by the user agent alone', WINDOWS, undefined, '', 'windows'],
  ['a Mac', MAC, null, '', 'macos'],
  ['no browser at all', null, null, '', 'macos'],
];

test.each(cases)('%s', (_what, window, host, platformOs, os) => {
  expect(detectHostOs(window, host, platformOs)).toBe(os);
});
