import { storedZip } from '../../shared/zip';

/** An archive with one file, its name unmarked, as the portal's upload of e-receipts takes it. */
export function buildSingleStoreZip(name: string, data: Uint8Array): Uint8Array<ArrayBuffer> {
  return storedZip([{ name, data }], 0);
}
