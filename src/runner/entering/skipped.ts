import type { RefusedClaim } from '../../queue/invoice-queue';
import { KEY_Q_SKIPPED } from '../../queue/records';
import { rememberSkipped, skippedOf } from '../../queue/skipped';
import { HELD_ELSEWHERE } from '../../queue/status';
import { notifyOnce } from '../../shared/notify-once';
import { storedRecord } from '../../shared/storage';
import { RUN_TEXT } from '../../submissions/run-text';
import type { Run } from '../cycle/portal-login';
import type { RunContext } from './context';

const TITLES = {
  LEGACY_READY_FOR_SIGN: 'فاتورة محتاجة اعتماد تاني',
  BEFORE_INVOICE_START: 'فاتورة مش هتتدخل',
  [HELD_ELSEWHERE]: 'فاتورة محتاجة مراجعة',
};

/** Remembers the refused claims that the owner must know of; the queue's next refresh explains the others. */
export async function noteSkipped(
  run: Run & Partial<Pick<RunContext, 'notes'>>,
  refusals: readonly RefusedClaim[],
): Promise<void> {
  const before = skippedOf(await storedRecord(KEY_Q_SKIPPED), run.queue.company);
  const items = new Map((await run.queue.items()).map((item) => [item.id, item]));
  const told = new Map<string, string>();
  for (const refusal of refusals) {
    const { id } = refusal;
    const code = ownersCode(refusal);
    if (!id || !code) continue;
    told.set(id, code);
    const number = items.get(id)?.internal_id;
    const note = `${number ? `${number}: ` : ''}${RUN_TEXT[code]}`;
    run.notes?.push(note);
    // It is asked for every hour.
    if (before[id]?.code !== code) await notifyOnce(`qv-skip-${id}`, TITLES[code], note);
  }
  await rememberSkipped(told, run.queue.company);
}

function ownersCode({ error, problems, isStuck }: RefusedClaim): keyof typeof TITLES | null {
  if (isStuck) return HELD_ELSEWHERE;
  if (error === 'LEGACY_READY_FOR_SIGN') return error;
  const isTooEarly = error === 'HAS_PROBLEMS' && problems?.includes('BEFORE_INVOICE_START');
  return isTooEarly ? 'BEFORE_INVOICE_START' : null;
}
