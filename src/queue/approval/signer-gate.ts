import { localArea, storageRemove, storageSet, storedRecord } from '../../shared/storage';
import type { InvoiceQueue } from '../invoice-queue';
import { outdatedBy } from '../outdated';
import { KEY_Q_APPROVE_WAIT } from '../records';
import { probeSigner, signerHindrance } from './signer';
import { SIGNER_TEXT, type WaitCode } from './wait-texts';

/**
 * Holds back what one refresh would approve by itself while signing can't work: the run signs an
 * approved invoice at once, and would only make failed ones of them. So it does while they may be outdated.
 */
export interface SignerGate {
  /** Why an automatic step was held in this refresh. */
  waiting: WaitCode | '';
  /** Asked only once something is there to be approved, and before the item is marked as tried. */
  holds(): Promise<boolean>;
}

export function signerGate(queue: InvoiceQueue): SignerGate {
  let probe: Promise<WaitCode | null> | undefined;
  const gate: SignerGate = {
    waiting: '',
    async holds() {
      const hindrance = () =>
        signerHindrance(() => {
          probe ??= probeSigner();
          return probe;
        });
      const code = (await outdatedBy(queue)) ?? (await hindrance());
      if (!code) return false;
      gate.waiting = code;
      await storageSet(localArea(), {
        [KEY_Q_APPROVE_WAIT]: { code, text_ar: SIGNER_TEXT[code], at: Date.now() },
      });
      return true;
    },
  };
  return gate;
}

export async function clearApproveWait(): Promise<void> {
  if (await storedRecord(KEY_Q_APPROVE_WAIT)) await storageRemove(localArea(), [KEY_Q_APPROVE_WAIT]);
}
