import type { Company } from '../../company/company';
import { fieldsOf, listOf, numberOf, textOf } from '../../shared/records';
import { postStateOp } from '../state-client';

/** A key, or the mark of one, as the account server keeps it for whoever may open it. */
export interface ServerWrap {
  holder: string;
  /** Base64. */
  blob: string;
  epoch: number;
}

/** Those that the server offers for a name, the oldest first; null when it didn't say. */
export async function wrapsFor(name: string, company?: Company): Promise<ServerWrap[] | null> {
  const answer = await postStateOp('key_get', { invite_id: name }, company);
  if (answer.ok !== true && answer.http !== 404) return null;
  return listOf(answer.wraps)
    .map(fieldsOf)
    .map(({ holder_id, wrapped, cdk_version }) => ({
      holder: textOf(holder_id),
      blob: textOf(wrapped),
      epoch: numberOf(cdk_version) ?? 1,
    }));
}

/** Only those that stand under the very name. */
export async function wrapsNamed(name: string, company?: Company): Promise<ServerWrap[] | null> {
  return (await wrapsFor(name, company))?.filter(({ holder }) => holder === name) ?? null;
}
