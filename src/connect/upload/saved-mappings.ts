import { changeOwnRecord, ownRecord } from '../../company/own-records';
import { sha256Hex } from '../../shared/bytes';
import type { UploadMapping } from './messages';

/** How the owner matched the columns of earlier files; the latest last. */
export const KEY_UPLOAD_MAPPINGS = 'quorvalen_connect_mappings';
const KEPT = 20;

interface SavedMapping extends UploadMapping {
  /** Tells files with the same columns. */
  shape: string;
}

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_UPLOAD_MAPPINGS]: SavedMapping[];
  }
}

export async function savedMapping(headers: readonly string[]): Promise<UploadMapping | undefined> {
  const shape = await shapeOf(headers);
  return (await ownRecord(KEY_UPLOAD_MAPPINGS))?.find((saved) => saved.shape === shape);
}

export async function saveMapping(headers: readonly string[], mapping: UploadMapping): Promise<void> {
  const shape = await shapeOf(headers);
  await changeOwnRecord(KEY_UPLOAD_MAPPINGS, (saved = []) =>
    [...saved.filter((other) => other.shape !== shape), { shape, ...mapping }].slice(-KEPT),
  );
}

export function joinedMappings(here: SavedMapping[] = [], given: SavedMapping[]): SavedMapping[] {
  const isHere = ({ shape }: SavedMapping) => here.some((saved) => saved.shape === shape);
  return [...given.filter((saved) => !isHere(saved)), ...here].slice(-KEPT);
}

function shapeOf(headers: readonly string[]): Promise<string> {
  return sha256Hex(new TextEncoder().encode(JSON.stringify(headers)));
}
