import { expect, test } from 'vitest';
import { itemDigest } from './item-digest';

const HEX = `${'fbefff'.repeat(10)}fbef`;
const BASE64 = `${'++//'.repeat(10)}++8=`;

test.each([
  ['with padding', { hash: BASE64 }, HEX],
  ['without padding, between blanks', { hash: ` ${BASE64.slice(0, -1)}\n` }, HEX],
  ['in the URL-safe alphabet', { hash: BASE64.replaceAll('+', '-').replaceAll('/', '_') }, HEX],
  ['a digest alone, in capitals', { digest: ` ${HEX.toUpperCase()} ` }, HEX],
  ['hexadecimal in place of base64', { hash: HEX }, ''],
  ['a broken hash beside a good digest', { hash: '=', digest: HEX }, ''],
  ['padding in the middle', { hash: `${BASE64.slice(0, 20)}=${BASE64.slice(21)}` }, ''],
  ['a single character left over', { hash: `${BASE64.slice(0, 40)}A` }, ''],
  ['no record', HEX, ''],
])('%s', (_case, item, digest) => {
  expect(itemDigest(item)).toBe(digest);
});
