import { ownPageMessages } from '../core/message-table';
import { neighbours } from '../core/neighbours';
import { qDecide } from './decide';
import { setMode } from './mode';
import { qSync } from './sync';

/** What the pages ask of the invoice queue. An answer never waits for the run that it sets off. */
export const queueMessages = ownPageMessages({
  'q-sync': qSync,
  'q-approve': async ({ ids }) => {
    const decided = await qDecide('approve', ids);
    // Also for the first of many, when the call for the rest failed.
    if (decided.done) neighbours.runner.kick('approve');
    return decided;
  },
  'q-reject': ({ ids }) => qDecide('reject', ids),
  'set-mode': async ({ mode: chosen }) => {
    const mode = await setMode(chosen);
    if (mode === 'auto') neighbours.runner.kick('manual');
    return { ok: true, mode };
  },
});
