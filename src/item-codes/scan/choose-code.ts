/*
 * Settles which code goes to invoices that came without one. The code is looked up among the
 * stored choices, sent to the server, and the answer is written over the scan record before the
 * queue is synced.
 */
import { erpCall } from '../../queue/server/erp-call';
import { qSync } from '../../queue/sync';
import type { Failure } from '../../shared/messages';
import { isFields, numberOf } from '../../shared/records';
import { changeRecord, storedRecord } from '../../shared/storage';
import { codeKey } from '../portal-code';
import { KEY_ITEM_CODES, type NamedCode } from '../records';

/** The owner picks the code of invoices that came without one, among those that the last scan offers. */
export async function chooseItemCode(code: string): Promise<{ ok: true; patched: number } | Failure> {
  const { choices = [] } = (await storedRecord(KEY_ITEM_CODES)) ?? {};
  const chosen = choices.find((choice) => codeKey(choice.code) === codeKey(code));
  if (!chosen) return { ok: false, error: 'NOT_IN_LIST' };
  const answer = await erpCall('POST', { action: 'item_codes', op: 'choose', code: chosen });
  // A refusal leaves the record as it was, so the same choices can be tried again.
  if (!answer.ok) return { ok: false, error: answer.error };
  const { picked } = answer.body;
  const patched = numberOf(answer.body.patched) ?? 0;
  // Emptying the choices makes a second pick end in NOT_IN_LIST until a scan stores new ones.
  await changeRecord(KEY_ITEM_CODES, (found) => ({
    ...found,
    state: 'manual',
    manual: true,
    tie: false,
    picked: isFields(picked) ? (picked as unknown as NamedCode) : chosen,
    choices: [],
    patched,
    at: Date.now(),
  }));
  await qSync();
  return { ok: true, patched };
}
