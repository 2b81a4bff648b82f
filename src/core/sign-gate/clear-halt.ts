import { quietly } from '../../shared/quietly';
import { localArea, storageSet, storedRecord } from '../../shared/storage';
import { endBlock, getRun } from '../../submissions/run-record';
import { setBadge } from '../badge';
import { hostCan } from '../host-update/host-records';
import { readHostState } from '../host-update/host-state';
import { neighbours } from '../neighbours';
import { callNative } from '../signing-app/client';
import { KEY_DIGESTS, pruneDigests } from './digest-table';
import { gateChain } from './gate-chain';
import { haltedReply, KEY_HALTED } from './halt';
import { currentHalt } from './open-ends';
import type { Refusal } from './sign-reply';

const CLEAR_TIMEOUT_MS = 10_000;

/**
 * The owner has looked at the token and the portal: signing may go on. Only the halt that stood when
 * the owner pressed is cleared; one that came since is still to be read.
 */
export async function clearHalt(): Promise<{ ok: true } | Refusal> {
  const seen = await storedRecord(KEY_HALTED);
  await clearHaltOfApplication().catch(() => undefined);
  return gateChain(async () => {
    const halt = await currentHalt();
    if (halt && halt.at !== seen?.at) return haltedReply(halt);
    await freeUnknownDigests();
    // A halt that could not be removed must not be reported as cleared.
    await localArea().remove(KEY_HALTED);
    await setBadge(false);
    quietly(goOn);
    return { ok: true };
  });
}

/** The run's record would go on saying that signing stands still, and nothing was approved by itself meanwhile. */
async function goOn(): Promise<void> {
  if ((await getRun()).phase === 'halted') await endBlock();
  await neighbours.runner.feed();
}

async function clearHaltOfApplication(): Promise<void> {
  const { host } = await readHostState();
  if (hostCan(host, 'clear_halt')) await callNative({ cmd: 'clear_halt' }, CLEAR_TIMEOUT_MS);
}

async function freeUnknownDigests(): Promise<void> {
  const table = pruneDigests(await storedRecord(KEY_DIGESTS), Date.now());
  const kept = Object.entries(table).filter(([, entry]) => entry.state !== 'unknown');
  if (kept.length < Object.keys(table).length) {
    await storageSet(localArea(), { [KEY_DIGESTS]: Object.fromEntries(kept) });
  }
}
