import { SAP_SAFETY_POLICY } from '../reader/policy';

interface Job {
  isRunning: boolean;
  /** When the last whole reading ended, by the worker's own clock: the device's may be set back. */
  lastAt: number;
  tabId: number | undefined;
  pauseRequested: boolean;
}

/**
 * The one reading that may be under way. It lives in the worker's memory: a worker that starts anew has none,
 * whatever the stored progress says.
 */
export const job: Job = { isRunning: false, lastAt: 0, tabId: undefined, pauseRequested: false };

/** Runs a task unless another one is under way. */
export async function asOnlyJob<T>(task: () => Promise<T>) {
  if (job.isRunning) return { ok: false as const, error: 'SAP_SYNC_ALREADY_RUNNING' };
  Object.assign(job, { isRunning: true, pauseRequested: false });
  try {
    return await task();
  } finally {
    Object.assign(job, { isRunning: false, pauseRequested: false, tabId: undefined });
  }
}

export function isPause(error: string): boolean {
  return error.includes('CANCELLED') || job.pauseRequested;
}

export function stopWhenPaused(): void {
  if (job.pauseRequested) throw new Error('SAP_SYNC_CANCELLED');
}

/** A whole reading has ended. */
export function noteRead(): void {
  job.lastAt = performance.now();
}

export function cooldownRemainingMs(): number {
  return job.lastAt ? Math.max(SAP_SAFETY_POLICY.cooldownMs - (performance.now() - job.lastAt), 0) : 0;
}
