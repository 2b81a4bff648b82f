/** Orders that give the same answer on every device; each is above 0 when `a` is the greater one. */

/** As the texts' UTF-8 bytes compare, which is as their characters' numbers do. */
export function byUtf8(a: string, b: string): number {
  const length = Math.min(a.length, b.length);
  for (let index = 0; index < length; index++)
    if (a[index] !== b[index]) return a.codePointAt(index)! - b.codePointAt(index)!;
  return a.length - b.length;
}

/** As the browser itself compares texts. */
export function byCodeUnits(a: string, b: string): number {
  return a === b ? 0 : a > b ? 1 : -1;
}

type Tuple = readonly (number | string)[];

export function byTuple(a: Tuple, b: Tuple): number {
  for (const [index, left] of a.entries()) {
    const right = b[index] ?? '';
    const areNumbers = typeof left === 'number' && typeof right === 'number';
    const difference = areNumbers ? left - right : byCodeUnits(String(left), String(right));
    if (difference !== 0) return difference;
  }
  return 0;
}

export function versionCmp(a: string, b: string): number {
  const [left, right] = [a, b].map((version) =>
    version.split('.').map((piece) => Number.parseInt(piece, 10) || 0),
  ) as [number[], number[]];
  for (let index = 0; index < Math.max(left.length, right.length); index++) {
    const difference = (left[index] ?? 0) - (right[index] ?? 0);
    if (difference !== 0) return Math.sign(difference);
  }
  return 0;
}

export function maxVer(a: string, b: string): string {
  return (versionCmp(a, b) || byCodeUnits(a, b)) >= 0 ? a : b;
}

/** A cursor ends in a number behind a bar, which counts as one where what stands before it is equal. */
export function cmpCursor(a: string, b: string): number {
  const [barA, barB] = [a.lastIndexOf('|'), b.lastIndexOf('|')];
  if (barA > 0 && barB > 0) {
    const heads = byUtf8(a.slice(0, barA), b.slice(0, barB));
    if (heads !== 0) return heads;
    const tails = [a.slice(barA + 1), b.slice(barB + 1)] as const;
    if (tails.every((tail) => /^\d+$/.test(tail))) {
      const difference = BigInt(tails[0]) - BigInt(tails[1]);
      if (difference !== 0n) return difference > 0n ? 1 : -1;
    }
  }
  return byUtf8(a, b);
}

export function greater<T>(a: T, b: T, order: (a: T, b: T) => number): T {
  return order(a, b) >= 0 ? a : b;
}
