import { crc32 } from '../../shared/crc32';

/** The largest file, and the most that its parts may hold together once they are inflated. */
export const MAX_BYTES = 48 * 1024 * 1024;
export const MAX_PARTS = 500;

interface ZipPart {
  name: string;
  /** 0 stored, 8 deflated. */
  method: number;
  crc: number;
  /** Its size when inflated, as the file claims. */
  uncomp: number;
  data: Uint8Array<ArrayBuffer>;
}

export type FileFault = 'FILE_INVALID' | 'FILE_TOO_LARGE';

/** Raw deflate; gives up once the output passes the limit. */
export type Inflate = (data: Uint8Array<ArrayBuffer>, limit: number) => Promise<Uint8Array>;

export const LOCAL_HEADER = 0x04034b50;
export const CENTRAL_HEADER = 0x02014b50;
export const END_RECORD = 0x06054b50;
export const HEADER_SIZE = 30;
const ENCRYPTED = 1;
export const SIZES_FOLLOW = 8;

/**
 * The parts of a ZIP file from its local headers on. Whatever a spreadsheet has no need of (encryption,
 * sizes behind the data, odd methods, names that lead out of a folder) is refused unread.
 */
export function walkZip(bytes: Uint8Array<ArrayBuffer>): { parts: ZipPart[] } | { error: FileFault } {
  if (!bytes.length) return { error: 'FILE_INVALID' };
  if (bytes.length > MAX_BYTES) return { error: 'FILE_TOO_LARGE' };
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const parts: ZipPart[] = [];
  let offset = 0;
  while (offset + HEADER_SIZE <= bytes.length && parts.length <= MAX_PARTS) {
    const signature = view.getUint32(offset, true);
    if (signature === CENTRAL_HEADER || signature === END_RECORD) break;
    if (signature !== LOCAL_HEADER) return { error: 'FILE_INVALID' };
    const part = readPart(bytes, view, offset);
    if ('error' in part) return part;
    parts.push(part.part);
    offset = part.end;
  }
  return parts.length === 0 || parts.length > MAX_PARTS ? { error: 'FILE_INVALID' } : { parts };
}

function readPart(
  bytes: Uint8Array<ArrayBuffer>,
  view: DataView,
  offset: number,
): { part: ZipPart; end: number } | { error: FileFault } {
  const flags = view.getUint16(offset + 6, true);
  const method = view.getUint16(offset + 8, true);
  const crc = view.getUint32(offset + 14, true);
  const size = view.getUint32(offset + 18, true);
  const uncomp = view.getUint32(offset + 22, true);
  const nameEnd = offset + HEADER_SIZE + view.getUint16(offset + 26, true);
  const start = nameEnd + view.getUint16(offset + 28, true);
  const end = start + size;
  if (flags & (ENCRYPTED | SIZES_FOLLOW) || (method !== 0 && method !== 8)) return { error: 'FILE_INVALID' };
  if (uncomp > MAX_BYTES) return { error: 'FILE_TOO_LARGE' };
  const name = new TextDecoder().decode(bytes.subarray(offset + HEADER_SIZE, nameEnd));
  if (!name || end > bytes.length || /\.\.|\\|^\//.test(name)) return { error: 'FILE_INVALID' };
  const data = bytes.subarray(start, end);
  if (method === 0 && (size !== uncomp || crc32(data) !== crc)) return { error: 'FILE_INVALID' };
  return { part: { name, method, crc, uncomp, data }, end };
}

/** The part's bytes; null when they cannot be had, are too many or more than it claims, or differ from the checksum. */
export async function contentOf(part: ZipPart, inflate: Inflate, limit: number): Promise<Uint8Array | null> {
  if (part.method === 0) return part.data.length > limit ? null : part.data;
  const most = Math.min(limit, part.uncomp);
  const content = await inflate(part.data, most).catch(() => null);
  return content && content.length <= most && crc32(content) === part.crc ? content : null;
}

/** By the platform's own stream, cut off as soon as a small file turns out to hold too much. */
export async function inflateRaw(data: Uint8Array<ArrayBuffer>, limit: number): Promise<Uint8Array> {
  if (typeof DecompressionStream !== 'function') throw new Error('DECOMPRESSION_UNAVAILABLE');
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  let length = 0;
  for await (const piece of new Blob([data]).stream().pipeThrough(new DecompressionStream('deflate-raw'))) {
    length += piece.length;
    if (length > limit) throw new Error('FILE_TOO_LARGE');
    pieces.push(piece);
  }
  return new Uint8Array(await new Blob(pieces).arrayBuffer());
}
