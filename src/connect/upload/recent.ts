import { changeOwnRecord } from '../../company/own-records';
import { compareText } from '../../tax-engine/reading';

/** One file that was taken in, as the upload tab lists it. */
export interface RecentUpload {
  name: string;
  /** ISO 8601. */
  at: string;
  /** Invoices in the file, those that entered the queue, and those that did not. */
  invoices: number;
  staged: number;
  blocked: number;
}

/** Newest first. */
export const KEY_CONNECT_UPLOADS = 'quorvalen_connect_uploads';
const KEPT = 5;

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_CONNECT_UPLOADS]: RecentUpload[];
  }
}

export async function rememberUpload(upload: RecentUpload): Promise<void> {
  await changeOwnRecord(KEY_CONNECT_UPLOADS, (stored = []) => [upload, ...stored].slice(0, KEPT));
}

export function joinedUploads(here: RecentUpload[] = [], given: RecentUpload[]): RecentUpload[] {
  const isHere = (upload: RecentUpload) =>
    here.some(({ name, at }) => name === upload.name && at === upload.at);
  const all = [...here, ...given.filter((upload) => !isHere(upload))];
  return all.sort((a, b) => compareText(b.at, a.at)).slice(0, KEPT);
}
