import type { RefusedClaim } from '../../queue/invoice-queue';
import { rememberSkipped } from '../../queue/skipped';
import { notifyOnce } from '../../shared/notify-once';
import { RUN_TEXT } from '../../submissions/run-text';
import type { RunContext } from './context';

const TITLES = {
  LEGACY_READY_FOR_SIGN: 'فاتورة محتاجة اعتماد تاني',
  BEFORE_INVOICE_START: 'فاتورة مش هتتدخل',
};

/** Remembers the refused claims that the owner must know of; the queue's next refresh explains the others. */
export async function noteSkipped(run: RunContext, refusals: readonly RefusedClaim[]): Promise<void> {
  const items = new Map((await run.queue.items()).map((item) => [item.id, item]));
  const told = new Map<string, string>();
  for (const refusal of refusals) {
    const { id } = refusal;
    const code = ownersCode(refusal);
    if (!id || !code) continue;
    told.set(id, code);
    const number = items.get(id)?.internal_id;
    const note = `${number ? `${number}: ` : ''}${RUN_TEXT[code]}`;
    run.notes.push(note);
    await notifyOnce(`qv-skip-${id}`, TITLES[code], note);
  }
  await rememberSkipped(told, run.queue.company);
}

function ownersCode({ error, problems }: RefusedClaim): keyof typeof TITLES | null {
  if (error === 'LEGACY_READY_FOR_SIGN') return error;
  const isTooEarly = error === 'HAS_PROBLEMS' && problems?.includes('BEFORE_INVOICE_START');
  return isTooEarly ? 'BEFORE_INVOICE_START' : null;
}
