import { crc32 } from './crc32';

export interface ZipEntry {
  name: string;
  data: Uint8Array;
}

const LOCAL_HEADER = 30;
const CENTRAL_HEADER = 46;
const END_RECORD = 22;
const VERSION = 20;
const NAMES_ARE_UTF8 = 0x0800;
/** What the format's 16-bit counter can express. */
const MOST_ENTRIES = 0xffff;

/**
 * An archive of files stored as they are, in the given order and without dates. Names are marked as UTF-8
 * unless told otherwise; the caller makes them distinct.
 */
export function storedZip(files: readonly ZipEntry[], flags = NAMES_ARE_UTF8): Uint8Array<ArrayBuffer> {
  if (files.length > MOST_ENTRIES) throw new RangeError('ZIP_TOO_MANY_ENTRIES');
  const entries = files.map(({ name, data }) => ({
    name: new TextEncoder().encode(name),
    data,
    crc: crc32(data),
  }));
  const sum = (size: (entry: (typeof entries)[number]) => number) =>
    entries.reduce((total, entry) => total + size(entry), 0);
  const centralStart = sum(({ name, data }) => LOCAL_HEADER + name.length + data.length);
  const centralSize = sum(({ name }) => CENTRAL_HEADER + name.length);

  const archive = new Uint8Array(centralStart + centralSize + END_RECORD);
  const view = new DataView(archive.buffer);
  const short = (offset: number, value: number) => view.setUint16(offset, value, true);
  const long = (offset: number, value: number) => view.setUint32(offset, value, true);
  let local = 0;
  let central = centralStart;
  for (const { name, data, crc } of entries) {
    /** Both headers of a file hold the same fields, from different places on. */
    const describe = (offset: number) => {
      short(offset, VERSION);
      short(offset + 2, flags);
      long(offset + 10, crc);
      long(offset + 14, data.length);
      long(offset + 18, data.length);
      short(offset + 22, name.length);
    };
    long(central, 0x02014b50);
    short(central + 4, VERSION);
    describe(central + 6);
    long(central + 42, local);
    archive.set(name, central + CENTRAL_HEADER);
    central += CENTRAL_HEADER + name.length;

    long(local, 0x04034b50);
    describe(local + 4);
    archive.set(name, local + LOCAL_HEADER);
    archive.set(data, local + LOCAL_HEADER + name.length);
    local += LOCAL_HEADER + name.length + data.length;
  }
  long(central, 0x06054b50);
  short(central + 8, entries.length);
  short(central + 10, entries.length);
  long(central + 12, centralSize);
  long(central + 16, centralStart);
  return archive;
}
