import { expect, test } from 'vitest';
import { crc32 } from './crc32';
import { storedZip } from './zip';

const bytes = (text: string) => new TextEncoder().encode(text);

/** The files as their archive's directory tells them, from the end backwards like any unpacking program. */
function unpack(archive: Uint8Array) {
  const file = Buffer.from(archive);
  const end = file.length - 22;
  expect(file.readUInt32LE(end)).toBe(0x06054b50);
  let entry = file.readUInt32LE(end + 16);
  const files = Array.from({ length: file.readUInt16LE(end + 10) }, () => {
    expect(file.readUInt32LE(entry)).toBe(0x02014b50);
    const nameLength = file.readUInt16LE(entry + 28);
    const name = file.toString('utf8', entry + 46, entry + 46 + nameLength);
    const local = file.readUInt32LE(entry + 42);
    expect(file.subarray(local + 4, local + 30)).toEqual(file.subarray(entry + 6, entry + 32));
    const start = local + 30 + nameLength;
    const data = file.subarray(start, start + file.readUInt32LE(entry + 24));
    expect(crc32(data)).toBe(file.readUInt32LE(entry + 16));
    entry += 46 + nameLength;
    return { name, data: data.toString() };
  });
  expect([entry, file.readUInt32LE(end + 12)]).toEqual([end, end - file.readUInt32LE(end + 16)]);
  return files;
}

test('an archive gives back its files', () => {
  const files = [
    { name: 'فاتورة-١.txt', data: 'محتوى' },
    { name: 'empty', data: '' },
    { name: 'folder/last.txt', data: 'last' },
  ];
  expect(unpack(storedZip(files.map(({ name, data }) => ({ name, data: bytes(data) }))))).toEqual(files);
  expect(unpack(storedZip([]))).toEqual([]);
  expect(crc32(bytes('123456789'))).toBe(0xcbf43926);
});
