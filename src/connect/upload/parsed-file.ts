import type { NumberedRow } from '../reader/csv';

/** A file that waits for the owner to say which column is what. */
export interface ParsedFile {
  id: string;
  fileName: string;
  headers: string[];
  dataRows: NumberedRow[];
  /** The workbook counts its days from 1904. */
  is1904?: boolean;
}

/** Files that were read and not taken in yet; they end with the worker, and the page sends them again. */
const waiting = new Map<string, ParsedFile>();
const KEPT = 3;

export function keepFile(file: ParsedFile): void {
  waiting.set(file.id, file);
  for (const id of [...waiting.keys()].slice(0, -KEPT)) waiting.delete(id);
}

export function keptFile(id: string): ParsedFile | undefined {
  return waiting.get(id);
}
