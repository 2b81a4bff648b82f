import type { Bytes } from '../../localfirst/crypto/ciphers';

/** Null when the data can't be compressed here. */
export async function gzipBytes(bytes: Bytes): Promise<Bytes | null> {
  try {
    return await through(new CompressionStream('gzip'), bytes);
  } catch {
    return null;
  }
}

export async function gunzipBytes(bytes: Bytes): Promise<Bytes> {
  if (!globalThis.DecompressionStream) throw new Error('GZIP_DECOMPRESS_UNAVAILABLE');
  return through(new DecompressionStream('gzip'), bytes);
}

export function isGzip(bytes: Uint8Array): boolean {
  return bytes[0] === 0x1f && bytes[1] === 0x8b;
}

async function through(stream: GenericTransformStream, bytes: Bytes): Promise<Bytes> {
  const result = new Response(new Blob([bytes]).stream().pipeThrough(stream));
  return new Uint8Array(await result.arrayBuffer());
}
