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
  if (skipped) {
    const text = 'سجّل سيريال جهاز نقطة البيع (POS) الأول في الإعدادات عشان نقدر نبعت الإيصالات الإلكترونية.';
    await setRun({ phase: 'blocked', code: skipped, text });
    return;
  }
  const text = count ? 'تم إرسال الإيصالات الإلكترونية بنجاح ✓' : NOTHING_LEFT;
  await setRun({ phase: 'idle', code: '', text, done: count, total: receipts.length });
}
