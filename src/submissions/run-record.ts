import { chain } from '../shared/chain';
import { localArea, storageSet, storedRecord } from '../shared/storage';
import { broadcastPortalHud } from './portal-hud';
import { KEY_RUN, type RunRecord } from './records';

/** What a run remembers of its tries and waits. Each end of a run forgets it. */
export const NO_TRIES: RunRecord = {
  tokenWaitSince: 0,
  outageSince: 0,
  errorCount: 0,
  retryAfter: 0,
  tabOpened: false,
  tabNotified: false,
};

/** What a wait leaves behind when the run stops waiting. */
export const WAIT_OVER: RunRecord = { waitSince: 0, loginNotified: false, pinPrompted: false };

const inTurn = chain();

/** An outlived run is still under way, while another account than its own is linked: the record is that one's. */
let underWay: 'own' | 'outlived' | null = null;

/** To be called at each start of a run, and with null at its end. */
export function noteRun(run: 'own' | null): void {
  underWay = run;
}

/** From here on the run that is under way writes nothing into the record. */
export async function disownRun(): Promise<void> {
  if (underWay) underWay = 'outlived';
  // A write may have begun.
  await inTurn(() => undefined);
}

export async function getRun(): Promise<RunRecord> {
  return (await storedRecord(KEY_RUN)) ?? {};
}

/** Changes these fields of the run's record and shows the run on the portal. Resolves the new record. */
export function setRun(patch: RunRecord): Promise<RunRecord> {
  return inTurn(async () => {
    const run = { ...(await getRun()), ...patch, at: Date.now() };
    if (underWay === 'outlived') return run;
    await storageSet(localArea(), { [KEY_RUN]: run });
    broadcastPortalHud(run);
    return run;
  });
}

/** What blocked the run is out of its way: the next one may look for work. */
export function endBlock(): Promise<RunRecord> {
  return setRun({ phase: 'idle', code: '', text: '', tokenWaitSince: 0, ...WAIT_OVER });
}
