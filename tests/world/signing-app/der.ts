/** The few parts of DER that a signature is made of. */

export function tagged(tag: number, ...parts: readonly Buffer[]): Buffer {
  const content = Buffer.concat(parts);
  const size: number[] = [];
  // Lengths from 128 on are written as a count of bytes and then the bytes, highest first: 300
  // becomes 0x82 0x01 0x2c.
  for (let rest = content.length; rest > 0; rest >>>= 8) size.unshift(rest & 0xff);
  const header = content.length < 0x80 ? [tag, content.length] : [tag, 0x80 | size.length, ...size];
  return Buffer.concat([Buffer.from(header), content]);
}

export const sequence = (...parts: readonly Buffer[]) => tagged(0x30, ...parts);
/** DER wants the members of a set in the order of their bytes. */
export const set = (...parts: readonly Buffer[]) => tagged(0x31, ...[...parts].sort(Buffer.compare));
export const octets = (content: Buffer) => tagged(0x04, content);
/**
 * Takes one byte, so the value must lie between 0 and 127; from 128 on it would read as negative.
 */
export const integer = (value: number) => tagged(0x02, Buffer.from([value]));
export const nothing = tagged(0x05);

export function objectId(dotted: string): Buffer {
  const [first = 0, second = 0, ...rest] = dotted.split('.').map(Number);
  // The first two numbers share one, so 1.2 becomes 42. Each is then split into groups of seven
  // bits, with the high bit set on all but the last: 840 becomes 0x86 0x48.
  const bytes = [first * 40 + second, ...rest].flatMap((part) => {
    const groups = [part & 0x7f];
    for (let left = part >>> 7; left > 0; left >>>= 7) groups.unshift((left & 0x7f) | 0x80);
    return groups;
  });
  return tagged(0x06, Buffer.from(bytes));
}

export function utcTime(time: Date): Buffer {
  // Drops the century and the milliseconds: 2026-03-04T05:06:07.890Z gives 260304050607.
  const digits = time.toISOString().replace(/\D/g, '').slice(2, 14);
  return tagged(0x17, Buffer.from(`${digits}Z`));
}
