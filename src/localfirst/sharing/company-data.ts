import type { Failure } from '../../shared/messages';
import { textOf } from '../../shared/records';
import { postStateOp, type StateAnswer } from '../state-client';

/** What the account server keeps of the company, all of it encrypted. */

export async function exportHandover(): Promise<{ ok: true; bundle: StateAnswer } | Failure> {
  const bundle = await postStateOp('handover_export');
  return refusal(bundle, 'HANDOVER_EXPORT_FAILED') ?? { ok: true, bundle };
}

/** Nothing on this device changes, and it may send its records again later. */
export async function purgeServerData(): Promise<{ ok: true; purged: StateAnswer } | Failure> {
  const purged = await postStateOp('purge_company_server_data');
  return refusal(purged, 'PURGE_FAILED') ?? { ok: true, purged };
}

function refusal({ ok, error }: StateAnswer, fallback: string): Failure | null {
  return ok === false ? { ok: false, error: textOf(error) || fallback } : null;
}
