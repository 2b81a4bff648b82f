import { processReceipts } from '../receipts/process-receipts';
import { setRun } from '../run-record';
import type { WorkItem } from '../work';
import { NOTHING_LEFT } from './finish-idle';
import type { RunLogin } from './portal-login';

/** Sends waiting e-receipts, which need no token; `isAll` says that the run has no other work. */
export async function sendReceipts(
  login: RunLogin,
  receipts: readonly WorkItem[],
  isAll: boolean,
): Promise<void> {
  const { count, skipped } = await processReceipts(login, receipts);
  if (!isAll) return;
  if (skipped === 'POS_NOT_CONFIGURED') {
    const text = 'سجّل سيريال جهاز نقطة البيع (POS) الأول في الإعدادات عشان نقدر نبعت الإيصالات الإلكترونية.';
    await setRun({ phase: 'blocked', code: skipped, text });
    return;
  }
  const rest = skipped ? 'الإيصالات مستنياك: راجع اللي اتبعت قبلها ومعرفناش نتيجته.' : NOTHING_LEFT;
  const text = count ? 'تم إرسال الإيصالات الإلكترونية بنجاح ✓' : rest;
  await setRun({ phase: 'idle', code: '', text, done: count, total: receipts.length });
}
