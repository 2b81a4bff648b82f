import { sellUnder } from '../company/tax-numbers';
import { KEY_CONSENT } from '../core/account/consent';
import { ownPageMessages } from '../core/message-table';
import { invoiceQueue } from '../queue/chosen-queue';
import { storedRecord } from '../shared/storage';
import { endBlock, getRun } from '../submissions/run-record';
import { settleAttention } from './attention';
import { cancelQueueItem } from './cancel';
import { runnerKick } from './cycle/cycle';

/** What the pages ask of the run. An answer never waits for the run that it sets off. */
export const runnerMessages = ownPageMessages({
  'run-now': () => {
    runnerKick('manual');
    return { ok: true };
  },
  'run-for-company': async ({ taxNumber }) => {
    const { company } = await invoiceQueue();
    const { code, taxRin } = await getRun();
    // Where the login has changed since he read it, the run asks anew.
    if (code === 'OTHER_COMPANY' && taxRin && taxRin === taxNumber) {
      await sellUnder(taxRin, company);
      await endBlock();
    }
    runnerKick('manual');
    return { ok: true };
  },
  'q-cancel': cancelQueueItem,
  'q-attention': settleAttention,
  'consent-agreed': async () => {
    if ((await storedRecord(KEY_CONSENT))?.agreed !== true) return { ok: false, error: 'CONSENT_REQUIRED' };
    const { phase, code } = await getRun();
    if (phase !== 'blocked' || code !== 'CONSENT_REQUIRED') return { ok: true, cleared: false };
    await endBlock();
    runnerKick('feed');
    return { ok: true, cleared: true };
  },
});
