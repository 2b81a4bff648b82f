import type { QueuedInvoice } from '../../queue/invoice-queue';
import { counted, RECEIPTS } from '../../shared/arabic-count';
import { NO_TRIES, setRun, WAIT_OVER } from '../../submissions/run-record';
import { RunStop } from '../../submissions/stop';
import { setStatusWatch } from '../alarms';
import { processReceipts } from '../receipts/process-receipts';
import { whatIsLeft } from './finish-idle';
import type { Run } from './portal-login';

/**
 * Sends waiting e-receipts, which need no token; `isAll` says that the run has no other work. Otherwise
 * their failure holds up no invoice: the run's end tells of it.
 */
export async function sendReceipts(
  run: Run,
  receipts: readonly QueuedInvoice[],
  isAll: boolean,
): Promise<RunStop | undefined> {
  if (!isAll) return processReceipts(run, receipts).then(() => undefined, failureToTell);
  const { count, refused, skipped } = await processReceipts(run, receipts);
  if (count) await setStatusWatch(true);
  if (skipped === 'POS_NOT_CONFIGURED') {
    const text = 'سجّل سيريال جهاز نقطة البيع (POS) الأول في الإعدادات عشان نقدر نبعت الإيصالات الإلكترونية.';
    await setRun({ phase: 'blocked', code: skipped, text });
    return undefined;
  }
  const texts = [
    count && 'تم إرسال الإيصالات الإلكترونية بنجاح ✓',
    refused && `البوابة رفضت ${counted(refused, RECEIPTS)}، والسبب مكتوب في الجدول.`,
    skipped && WAITING[skipped],
  ];
  const text = texts.filter(Boolean).join(' ') || (await whatIsLeft(run.queue));
  const progress = { done: count, total: receipts.length };
  await setRun({ phase: 'idle', code: skipped ?? '', text, ...WAIT_OVER, ...NO_TRIES, ...progress });
  return undefined;
}

const WAITING = {
  NEEDS_ATTENTION: 'الإيصالات مستنياك: راجع اللي اتبعت قبلها ومعرفناش نتيجته.',
  LIST_MAY_LAG: 'الإيصالات مستنية لحد ما نتأكد إن اللي اتبعت قبلها مش على البوابة.',
};

function failureToTell(failure: unknown): RunStop {
  if (failure instanceof RunStop && (failure.kind === 'error' || failure.code === 'RECEIPT_CHAIN_REFUSED'))
    return failure;
  throw failure;
}
