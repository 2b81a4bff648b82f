import { hostUpdateApplyIfStaged } from '../../core/host-update/apply';
import type { RunTrigger } from '../../core/neighbours';
import { quietly } from '../../shared/quietly';
import { NotStored } from '../../shared/storage';
import { getRun, noteRun } from '../../submissions/run-record';
import { RunStop } from '../../submissions/stop';
import { applyStop } from './apply-stop';
import { callOwner } from './call-owner';
import { acquireLock, releaseLock } from './lock';
import { runOnce } from './pass';

const MAX_PASSES = 3;
const NOT_STORED = 'مش قادرين نحفظ على الجهاز. غالباً مساحة القرص خلصت، ففضّي مساحة.';

/** An owner's wish weighs more than a timer's tick. */
const WEIGHT: Record<RunTrigger, number> = { tick: 0, feed: 0, pin: 1, approve: 2, manual: 3 };

/** The trigger of the cycle that is under way. */
let running: RunTrigger | null = null;
/** Somebody asked for a run meanwhile; `next` is set where the present cycle can't do what he asked. */
let again = false;
let next: RunTrigger | null = null;

export function isRunBusy(): boolean {
  return running !== null;
}

/** Starts a run, or has the one that is under way look once more. Nobody waits for it. */
export function runnerKick(trigger: RunTrigger): void {
  quietly(() => runCycle(trigger));
}

/** One cycle at a time, also across restarts of the worker. */
export async function runCycle(trigger: RunTrigger): Promise<{ ok: boolean } | { busy: true }> {
  if (running) {
    if (WEIGHT[trigger] > WEIGHT[next ?? running]) next = trigger;
    else again = true;
    return { busy: true };
  }
  running = trigger;
  try {
    return await lockedCycle(trigger);
  } finally {
    running = null;
    const following = next ?? (again ? trigger : null);
    again = false;
    next = null;
    if (following) runnerKick(following);
    else quietly(installAfterRun);
  }
}

async function lockedCycle(trigger: RunTrigger): Promise<{ ok: boolean } | { busy: true }> {
  let isLocked = false;
  try {
    isLocked = await acquireLock();
    if (!isLocked) return { busy: true };
    await passes(trigger);
    await callOwner().catch(() => undefined);
    return { ok: true };
  } catch (failure) {
    console.error('A run failed.', failure);
    const text = failure instanceof NotStored ? NOT_STORED : 'حصل خطأ غير متوقع في الإدخال.';
    const stop = new RunStop('error', 'INTERNAL', text);
    // Where nothing can be stored, this can't either, and the page has nothing to show.
    await applyStop(stop).catch(() => callOwner({ about: stop.code, text }).catch(() => undefined));
    return { ok: false };
  } finally {
    noteRun(null);
    if (isLocked) await releaseLock();
  }
}

async function passes(trigger: RunTrigger): Promise<void> {
  for (let pass = 1; pass <= MAX_PASSES; pass++) {
    again = false;
    noteRun('own');
    await runOnce(trigger);
    if (!again) return;
  }
  again = false;
}

/** The end of a run is a quiet moment for an update of the signing application. */
async function installAfterRun(): Promise<void> {
  const { phase } = await getRun();
  if (phase === 'done') await hostUpdateApplyIfStaged({ phase });
}
