import { inflateSync } from 'node:zlib';

/** Reads the PNG files that the browser writes: 8 bits a colour, with or without transparency. */

export function sizeOf(png: Buffer): { w: number; h: number } {
  return { w: png.readUInt32BE(16), h: png.readUInt32BE(20) };
}

/** From 0 to 255. */
export function brightness(png: Buffer, { x, y }: { x: number; y: number }): number {
  return pixelsOf(png)(x, y);
}

/** The greatest step of brightness between two pixels beside each other: text has great ones. */
export function sharpness(png: Buffer, part: { x: number; y: number; w: number; h: number }): number {
  const pixel = pixelsOf(png);
  let greatest = 0;
  for (let y = part.y; y < part.y + part.h; y++)
    for (let x = part.x + 1; x < part.x + part.w; x++)
      greatest = Math.max(greatest, Math.abs(pixel(x, y) - pixel(x - 1, y)));
  return greatest;
}

function pixelsOf(png: Buffer): (x: number, y: number) => number {
  const channels = png[25] === 6 ? 4 : 3;
  const rows = rowsOf(png, sizeOf(png).w * channels, channels);
  // Green carries most of the brightness.
  return (x, y) => rows[y]![x * channels + 1]!;
}

function rowsOf(png: Buffer, rowLength: number, channels: number): Uint8Array[] {
  const parts: Buffer[] = [];
  for (let at = 8; at < png.length; at += 12 + png.readUInt32BE(at))
    if (png.toString('latin1', at + 4, at + 8) === 'IDAT')
      parts.push(png.subarray(at + 8, at + 8 + png.readUInt32BE(at)));
  const packed = inflateSync(Buffer.concat(parts));
  const rows: Uint8Array[] = [];
  let above = new Uint8Array(rowLength);
  for (let at = 0; at < packed.length; at += rowLength + 1) {
    const row = new Uint8Array(packed.subarray(at + 1, at + 1 + rowLength));
    for (let i = 0; i < rowLength; i++) {
      const [left, up, corner] = [row[i - channels] ?? 0, above[i]!, above[i - channels] ?? 0];
      row[i]! += [0, left, up, (left + up) >> 1, nearest(left, up, corner)][packed[at]!]!;
    }
    rows.push(row);
    above = row;
  }
  return rows;
}

/** Of the three neighbours the one that is nearest to their plane. */
function nearest(left: number, up: number, corner: number): number {
  const plane = left + up - corner;
  const [toLeft, toUp, toCorner] = [left, up, corner].map((value) => Math.abs(plane - value)) as [
    number,
    number,
    number,
  ];
  if (toLeft <= toUp && toLeft <= toCorner) return left;
  return toUp <= toCorner ? up : corner;
}
