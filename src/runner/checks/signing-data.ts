import { docField, firstArray } from '../../portal/calls/answers';
import { b64Bytes, sha256Hex, toHex } from '../../shared/bytes';
import { type Fields, fieldsOf } from '../../shared/records';
import type { Likeness } from '../../submissions/records';
import { likenessOf } from '../portal/likeness';
import { etaSerialize } from './serialize';

/** Proves, before the token signs, that what the portal wants signed is what the owner approved. */

export interface SigningEntry {
  internalId: string;
  /** SHA-256 of what is to be signed, in small hexadecimal digits. */
  digest: string;
}

type SigningFault =
  'SHAPE' | 'BAD_DATA' | 'HASH_MISMATCH' | 'NO_INTERNAL_ID' | 'UNAPPROVED_DOCUMENT' | 'DUPLICATE_DOCUMENT';

export type SigningData = { ok: true; entries: SigningEntry[] } | { ok: false; code: SigningFault };

/** Checks the portal's signing data against the numbers of the claimed invoices. */
export async function verifySignables(body: unknown, claimedIds: readonly string[]): Promise<SigningData> {
  const items = firstArray(body, ['result', 'documents', 'items', 'data']);
  if (items?.length !== claimedIds.length) return { ok: false, code: 'SHAPE' };
  const entries: SigningEntry[] = [];
  for (const item of items) {
    const fields = fieldsOf(item);
    const data = docField(fields, ['signableDataBase64', 'signableData']);
    const hash = docField(fields, ['shA256', 'sha256', 'hash']);
    if (!data || !hash) return { ok: false, code: 'SHAPE' };
    const entry = await readSignable(data, hash);
    if (typeof entry === 'string') return { ok: false, code: entry };
    const { internalId } = entry;
    if (!claimedIds.includes(internalId)) return { ok: false, code: 'UNAPPROVED_DOCUMENT' };
    if (entries.some((seen) => seen.internalId === internalId))
      return { ok: false, code: 'DUPLICATE_DOCUMENT' };
    entries.push(entry);
  }
  return { ok: true, entries };
}

/** One document's signing data with its hash, once the two fit and name exactly one invoice. */
export async function readSignable(
  data: string,
  hash: string,
): Promise<SigningEntry | 'BAD_DATA' | 'HASH_MISMATCH' | 'NO_INTERNAL_ID'> {
  const bytes = b64Bytes(data);
  const digest = hashToHex(hash);
  if (!bytes || !digest) return 'BAD_DATA';
  if ((await sha256Hex(bytes)) !== digest) return 'HASH_MISMATCH';
  const [internalId, another] = valuesOf(new TextDecoder().decode(bytes), 'internalId');
  return internalId === undefined || another !== undefined ? 'NO_INTERNAL_ID' : { internalId, digest };
}

export type SignedDocs = { ok: true } | { ok: false; bad: string[]; unmatched: boolean };

/**
 * Checks each digest against the very document that will be submitted. `bad` are the invoices whose
 * content the portal changed; `unmatched` tells of a document that nobody claimed.
 */
export async function verifySignedDocs(
  claimed: readonly { internal_id: string; document: object }[],
  entries: readonly SigningEntry[],
): Promise<SignedDocs> {
  const bad: string[] = [];
  let unmatched = false;
  for (const { internalId, digest } of entries) {
    const claim = claimed.find(({ internal_id }) => internal_id === internalId);
    if (!claim) unmatched = true;
    else if ((await digestOf(claim.document as Fields)) !== digest) bad.push(internalId);
  }
  return bad.length || unmatched ? { ok: false, bad, unmatched } : { ok: true };
}

function digestOf(document: Fields): Promise<string> {
  return sha256Hex(new TextEncoder().encode(etaSerialize(document)));
}

/** A SHA-256 given in hexadecimal or base64, in small hexadecimal digits; empty for anything else. */
export function hashToHex(text: string): string {
  const hash = text.trim();
  // First: such a text is base64 as well.
  if (/^[0-9a-f]{64}$/i.test(hash)) return hash.toLowerCase();
  const bytes = b64Bytes(hash);
  return bytes?.length === 32 ? toHex(bytes) : '';
}

/**
 * What signing data says of its document's buyer and total. Null where it says one of them twice: only one of
 * the two would count for the portal.
 */
export function likenessIn(data: string): Likeness | null {
  const text = new TextDecoder().decode(b64Bytes(data) ?? undefined);
  const [, behindReceiver = '', another] = text.split(/"receiver"/i);
  const kinds = valuesOf(text, 'documentType');
  const totals = valuesOf(text, 'totalAmount');
  const ids = valuesOf(behindReceiver, 'id');
  const names = valuesOf(behindReceiver, 'name');
  if (another !== undefined || [kinds, totals, ids, names].some(({ length }) => length > 1)) return null;
  const receiver = { id: ids[0], name: names[0] };
  return likenessOf({ documentType: kinds[0], totalAmount: totals[0], receiver });
}

/** Every value under a name that a text for signing carries, in the canonical form or in JSON. */
function valuesOf(text: string, name: string): string[] {
  const member = new RegExp(String.raw`"${name}"\s*(?::\s*)?(?:"((?:[^"\\]|\\[\s\S])*)"|(-?\d[\d.]*))`, 'gi');
  return Array.from(text.matchAll(member), ([, quoted, figure]) => figure ?? unescaped(quoted!));
}

function unescaped(text: string): string {
  try {
    return JSON.parse(`"${text}"`);
  } catch {
    return text;
  }
}
