import { crc32 } from '../../shared/crc32';

const LOCAL_HEADER = 30;
const CENTRAL_HEADER = 46;
const END = 22;
const VERSION = 20;

/** A ZIP archive with one file, stored as it is and without a date. */
export function buildSingleStoreZip(fileName: string, data: Uint8Array): Uint8Array<ArrayBuffer> {
  const name = new TextEncoder().encode(fileName);
  const central = LOCAL_HEADER + name.length + data.length;
  const end = central + CENTRAL_HEADER + name.length;
  const archive = new Uint8Array(end + END);
  const view = new DataView(archive.buffer);
  const short = (offset: number, value: number) => view.setUint16(offset, value, true);
  const long = (offset: number, value: number) => view.setUint32(offset, value, true);

  const crc = crc32(data);
  /** The two headers of the file hold the same fields, from different places on. */
  const describe = (offset: number) => {
    short(offset, VERSION);
    long(offset + 10, crc);
    long(offset + 14, data.length);
    long(offset + 18, data.length);
    short(offset + 22, name.length);
  };
  long(0, 0x04034b50);
  describe(4);
  archive.set(name, LOCAL_HEADER);
  archive.set(data, LOCAL_HEADER + name.length);

  long(central, 0x02014b50);
  short(central + 4, VERSION);
  describe(central + 6);
  archive.set(name, central + CENTRAL_HEADER);

  long(end, 0x06054b50);
  short(end + 8, 1);
  short(end + 10, 1);
  long(end + 12, CENTRAL_HEADER + name.length);
  long(end + 16, central);
  return archive;
}
