/*
 * Pins down how versions are ordered and how reported system names are mapped.
 */
import { expect, test } from 'vitest';
import { compareVersions, higherVersion, osName } from './versions';

// Five numbers or an empty one make a text no version, which is below even 0.0.1; two such texts
// are equal.
test.each([
  ['v1.2.3', '1.2.3', 0],
  [' 1.2 ', '1.2.0', 0],
  ['1.2.3.9', '1.2.3', 0],
  ['1.2.3+7', '1.2.3', 0],
  ['1.10.0', '1.9.9', 1],
  ['1.2.3-beta', '1.2.3', -1],
  ['1.2.3-beta', '1.2.2', 1],
  ['1.2.3-rc.10', '1.2.3-rc.9', -1],
  ['1.2.3-a-b+7', '1.2.3-a-b', 0],
  ['1.2.3.4.5', '0.0.1', -1],
  ['1..3', '0.0.1', -1],
  ['', 'abc', 0],
])('%s against %s gives %i', (first, second, expected) => {
  expect(compareVersions(first, second)).toBe(expected);
  // Swapping the two must flip the sign. Zero is kept apart because toBe tells -0 from 0.
  expect(compareVersions(second, first)).toBe(expected === 0 ? 0 : -expected);
});

test('the higher version is the only one given, or the first of two equal ones', () => {
  expect(higherVersion('', '0.1')).toBe('0.1');
  expect(higherVersion('0.1', '')).toBe('0.1');
  expect(higherVersion('v1.0', '1.0.0')).toBe('v1.0');
});

// 'Darwin 23.1' contains "win" and must still not become windows.
test.each([
  ['Darwin 23.1', 'macos'],
  ['Windows_NT', 'windows'],
  ['Mac OS X', 'macos'],
  ['GNU', 'linux'],
  ['FreeBSD', 'freebsd'],
])('%s is %s', (reported, expected) => {
  expect(osName(reported)).toBe(expected);
});
