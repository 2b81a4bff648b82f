import { neighbours } from '../../core/neighbours';
import type { InvoiceQueue } from '../invoice-queue';
import type { QueueMode } from '../records';
import { qAutoApprove } from './auto-approve';
import { qAutoRetry } from './auto-retry';
import { clearApproveWait, signerGate } from './signer-gate';

/**
 * What a refresh approves without the owner, and the run that enters it. The account server's table has to be
 * as it is now: somebody may have rejected an invoice, or tried it again.
 */
export async function runAutomaticSteps(queue: InvoiceQueue, mode: QueueMode, hasTable: boolean) {
  const gate = signerGate(queue);
  const isCurrent = hasTable || queue.keptBy === 'device';
  const approved = mode === 'auto' && isCurrent ? await qAutoApprove(queue, gate) : 0;
  const retried = hasTable ? await qAutoRetry(queue, gate) : 0;
  if (!gate.waiting) await clearApproveWait();
  // Nobody who watches them should wait for the next timer.
  if (approved + retried > 0) neighbours.runner.kick('feed');
  return { retried, waiting: gate.waiting };
}
