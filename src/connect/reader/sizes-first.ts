import { CENTRAL_HEADER, END_RECORD, HEADER_SIZE, LOCAL_HEADER, MAX_PARTS, SIZES_FOLLOW } from './zip';

const CENTRAL_SIZE = 46;
const END_SIZE = 22;

/**
 * LibreOffice and online spreadsheets write each part's size behind its data, where the strict reader
 * won't look. This is the same file with the sizes in front, taken from the directory at its end; a file
 * that needs no such change, or whose directory makes no sense, comes back as it is.
 */
export function sizesFirst(bytes: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  if (bytes.length < HEADER_SIZE || !(view.getUint16(6, true) & SIZES_FOLLOW)) return bytes;
  const end = endRecord(view);
  if (end < 0) return bytes;
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  let entry = view.getUint32(end + 16, true);
  let total = 0;
  for (let left = Math.min(view.getUint16(end + 10, true), MAX_PARTS + 1); left > 0; left--) {
    if (entry + CENTRAL_SIZE > end || view.getUint32(entry, true) !== CENTRAL_HEADER) return bytes;
    const size = view.getUint32(entry + 20, true);
    const nameLength = view.getUint16(entry + 28, true);
    const local = view.getUint32(entry + 42, true);
    // Parts that share their bytes would let a small file claim any amount of them.
    total += size;
    if (total > bytes.length || local + HEADER_SIZE > end || view.getUint32(local, true) !== LOCAL_HEADER)
      return bytes;
    const data = local + HEADER_SIZE + view.getUint16(local + 26, true) + view.getUint16(local + 28, true);
    const name = bytes.subarray(entry + CENTRAL_SIZE, entry + CENTRAL_SIZE + nameLength);
    pieces.push(localHeader(view, entry), name, bytes.subarray(data, data + size));
    entry += CENTRAL_SIZE + nameLength + view.getUint16(entry + 30, true) + view.getUint16(entry + 32, true);
  }
  return joined([...pieces, bytes.subarray(end)]);
}

/** The record may be followed by a comment, so it is looked for from the end on. */
function endRecord(view: DataView): number {
  const last = view.byteLength - END_SIZE;
  for (let at = last; at >= 0 && at >= last - 0xffff; at--)
    if (view.getUint32(at, true) === END_RECORD) return at;
  return -1;
}

/** A local header of the directory entry's own figures; an encrypted part stays marked as such. */
function localHeader(view: DataView, entry: number): Uint8Array<ArrayBuffer> {
  const header = new DataView(new ArrayBuffer(HEADER_SIZE));
  header.setUint32(0, LOCAL_HEADER, true);
  header.setUint16(6, view.getUint16(entry + 8, true) & ~SIZES_FOLLOW, true);
  header.setUint16(8, view.getUint16(entry + 10, true), true);
  for (const [to, from] of [
    [14, 16],
    [18, 20],
    [22, 24],
  ] as const) // checksum and both sizes
    header.setUint32(to, view.getUint32(entry + from, true), true);
  header.setUint16(26, view.getUint16(entry + 28, true), true);
  return new Uint8Array(header.buffer);
}

function joined(pieces: readonly Uint8Array<ArrayBuffer>[]): Uint8Array<ArrayBuffer> {
  const whole = new Uint8Array(pieces.reduce((length, piece) => length + piece.length, 0));
  let at = 0;
  for (const piece of pieces) {
    whole.set(piece, at);
    at += piece.length;
  }
  return whole;
}
