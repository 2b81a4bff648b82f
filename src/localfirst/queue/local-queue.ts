import type { Company } from '../../company/company';
import { toHex } from '../../shared/bytes';
import { type Fields, textOf } from '../../shared/records';
import { utf8 } from '../crypto/ciphers';
import type { CompanySession } from '../crypto/session';
import type { ServerCopy } from '../server-copies';
import { postStateOp, type StateAnswer, type StateOp } from '../state-client';
import type { LocalQueueItem } from './records';

/** What the operations on the queue work with. Each runs alone: it may wait between two steps. */
export interface LocalQueue {
  /** Of one company, by their id, oldest first. */
  items: Map<string, LocalQueueItem>;
  company: Company;
  session: CompanySession;
  /** Of the company's key. */
  epoch: number;
  /** Encrypted copies for the account server, which go out once the queue is on the disk. */
  outbox: ServerCopy[];
}

/** Without an answer to one question there will be none to the next. */
export const NO_SERVER = ['NETWORK_ERROR', 'NOT_LINKED'];

export type FenceAnswer = StateAnswer & { ok: boolean };

/** What keeps two devices of a company from entering one invoice twice. */
export async function askFence(
  { company, session, epoch }: LocalQueue,
  op: StateOp,
  { internal_id, doc_kind, client }: Pick<LocalQueueItem, 'internal_id' | 'doc_kind' | 'client'>,
  fields: Fields = {},
): Promise<FenceAnswer> {
  const sale = ['doc', internal_id, doc_kind, ...(client ? [client] : [])].join('|');
  const key = await session.fenceH(utf8(sale));
  const answer = await postStateOp(op, { doc_key: toHex(key), cdk_ver: epoch, ...fields }, company);
  return { ...answer, ok: answer.ok === true };
}

/** Any other failure may have had its effect: its answer was lost on the way. */
export function isClearRefusal({ error, http }: FenceAnswer): boolean {
  const code = textOf(error);
  return code !== '' && !NO_SERVER.includes(code) && !(Number(http) >= 500);
}

/** Names a document of the portal without telling which; null for none. */
export async function uuidHash({ session }: LocalQueue, uuid: string): Promise<number[] | null> {
  return uuid ? [...(await session.fenceH(utf8(`uuid|${uuid}`)))] : null;
}

export function hexOf(hash: readonly number[] | null): string {
  return hash ? toHex(Uint8Array.from(hash)) : '';
}

/** An item by its id, else the last one with that invoice number. */
export function findItem({ items }: LocalQueue, ref: string | { id: string }): LocalQueueItem | undefined {
  const id = typeof ref === 'string' ? ref : ref.id;
  return items.get(id) ?? [...items.values()].findLast(({ internal_id }) => internal_id === id);
}
