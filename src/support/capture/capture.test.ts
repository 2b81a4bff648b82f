/*
 * Checks the picture helpers without decoding an image or using a real canvas. File checks get
 * only a size and the first bytes, and the shrinking gets surfaces that answer with prepared sizes
 * and types while noting each call. The order of drawing, covering and encoding can thus be
 * compared as a plain list.
 */
import { expect, test } from 'vitest';
import { checkImageFile, formatBytes, imageName } from './picture-file';
import { type DrawingSurface, fitWithin, portalBlurRegion, shrink } from './shrink';

const PNG = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a];
const MIB = 1024 * 1024;

// The order of the checks shows in the rows: no bytes wins over a good head, and a wrong type wins
// over a size of 6 MiB. Exactly 5 MiB still passes. The last row has the right container but not
// the WEBP mark at offset 8.
test.each([
  ['an empty file', 0, PNG, 'empty'],
  ['a picture', 5 * MIB, PNG, ''],
  ['a picture that is too large', 5 * MIB + 1, [0xff, 0xd8, 0xff], 'big'],
  ['a text, however large', 6 * MIB, [0x61], 'type'],
  ['another file of the same container', 9, [...'RIFF1234WAVE'].map((c) => c.charCodeAt(0)), 'type'],
])('%s', (_what, size, head, problem) => {
  expect(checkImageFile(size, new Uint8Array(head))).toBe(problem);
});

// The unit is chosen before rounding, so one byte below a mebibyte reads 1024 of the smaller unit.
// Zero is raised to 1.
test.each([
  [0, '1 ك.ب'],
  [MIB - 1, '1024 ك.ب'],
  [MIB, '1 ميجا'],
  [1.44 * MIB, '1.4 ميجا'],
])('%i bytes read %s', (size, text) => {
  expect(formatBytes(size)).toBe(text);
});

// Only the last ending goes, so "tar" stays. A name with nothing left gets the default one. The
// cut counts whole characters: 40 UTF-16 units would leave just 20 of these emoji.
test.each([
  ['C:\\صور\\فاتورة.tar.jpeg', 'فاتورة.tar.png'],
  ['\u202Egnp.exe', 'gnp.png'],
  ['.jpg', 'screenshot.png'],
  [`${'😀'.repeat(50)}.png`, `${'😀'.repeat(40)}.png`],
])('a file named %s is shown as %s', (name, shown) => {
  expect(imageName(name, 'image/png')).toBe(shown);
});

test('a picture keeps its shape, and is never enlarged', () => {
  expect(fitWithin({ w: 4000, h: 3000 }, 1600)).toEqual({ w: 1600, h: 1200 });
  // The width would be 0.16 and round to 0, so it is raised to 1: a surface needs at least one
  // pixel each way.
  expect(fitWithin({ w: 1, h: 10_000 }, 1600)).toEqual({ w: 1, h: 1600 });
  expect(fitWithin({ w: 800, h: 600 }, 1600)).toEqual({ w: 800, h: 600 });
  expect(portalBlurRegion({ w: 1000, h: 500 })).toEqual({ x: 40, y: 120, w: 920, h: 320 });
  expect(portalBlurRegion({ w: 1, h: 1 })).toEqual({ x: 0, y: 0, w: 1, h: 1 });
});

/** Encodes each step as told: `[size, type]`. Notes what was done to each surface. */
function surfaces(...encodings: (readonly [number, string] | null)[]) {
  const done: unknown[][] = [];
  const surfaceOf = ({ w, h }: { w: number; h: number }): DrawingSurface<string> => ({
    draw: (source) => void done.push([source, w, h]),
    blurRect: ({ y }) => void done.push(['blur', y]),
    async toBlob(type, quality) {
      done.push([type, quality]);
      // All surfaces draw from one queue, one entry for each encoding. When it is empty, the blob
      // has no bytes and no type, which no step accepts.
      const [size, made] = encodings.shift() ?? [0, ''];
      return new Blob([new Uint8Array(size)], { type: made });
    },
  });
  return { done, surfaceOf };
}

test('a picture is made smaller step by step until it can be sent, covered at every size', async () => {
  // In turn: too large, a PNG where a JPEG was asked for, one byte over the limit, and exactly at
  // the limit, which is accepted.
  const { done, surfaceOf } = surfaces(
    [2_000_000, 'image/png'],
    [9, 'image/png'],
    [1_900_001, 'image/jpeg'],
    [1_900_000, 'image/jpeg'],
  );
  const options = { blurPortalTable: true };
  expect(await shrink('tab', { w: 4000, h: 3000 }, surfaceOf, options)).toMatchObject({
    mime: 'image/jpeg',
    w: 880,
    h: 660,
  });
  // Each step starts again from the source and covers before it encodes. The covered part moves
  // with the size: 0.24 of 1200, 900 and 660 gives 288, 216 and 158.
  expect(done).toEqual([
    ['tab', 1600, 1200],
    ['blur', 288],
    ['image/png', undefined],
    ['tab', 1600, 1200],
    ['blur', 288],
    ['image/jpeg', 0.86],
    ['tab', 1200, 900],
    ['blur', 216],
    ['image/jpeg', 0.8],
    ['tab', 880, 660],
    ['blur', 158],
    ['image/jpeg', 0.72],
  ]);
  expect(await shrink('tab', { w: 9, h: 9 }, surfaces().surfaceOf, options)).toBeNull();
});

test('a portal page that cannot be covered is not sent', async () => {
  // An encoding that would be accepted is ready, so only the error from the covering keeps the
  // picture from being returned.
  const { surfaceOf } = surfaces([9, 'image/png']);
  const bare = (size: { w: number; h: number }) => ({
    ...surfaceOf(size),
    blurRect() {
      throw new Error('no blur');
    },
  });
  await expect(shrink('tab', { w: 9, h: 9 }, bare, { blurPortalTable: true })).rejects.toThrow('no blur');
});
