import type { QueueMode } from '../records';
import { qAutoApprove } from './auto-approve';
import { qAutoRetry } from './auto-retry';
import { clearApproveWait, signerGate } from './signer-gate';

/** What a refresh approves without the owner. A retry needs the table as the server has it now. */
export async function runAutomaticSteps(mode: QueueMode, hasTable: boolean) {
  const gate = signerGate();
  if (mode === 'auto') await qAutoApprove(gate);
  const retried = hasTable ? await qAutoRetry(gate) : 0;
  if (!gate.waiting) await clearApproveWait();
  return { retried, waiting: gate.waiting };
}
