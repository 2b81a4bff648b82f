import { randomHex } from '../../shared/bytes';
import type { OneTimeCall } from '../../submissions/records';
import type { PortalResult } from './answers';
import type { PageCall } from './page-call';
import { runInPage } from './portal-call';

/** A computer that sleeps before a call leaves may wake up when another one has entered its documents. */
const TIME_TO_LEAVE_MS = 10 * 60_000;

/** For documents that this device has claimed by then. Null when the tab has no page that could send it. */
export async function oneTimeCall(tabId: number, claimedAt: number): Promise<OneTimeCall | null> {
  const { documentId } = await runInPage({ tabId }, { op: 'session' });
  return documentId ? { id: randomHex(8), tabId, documentId, until: claimedAt + TIME_TO_LEAVE_MS } : null;
}

export function sendOnce(
  call: OneTimeCall,
  request: Omit<PageCall, 'op' | 'once' | 'until'>,
): Promise<PortalResult> {
  return ask(call, { ...request, op: 'fetch', until: call.until });
}

/**
 * The answer that the call got; `recalled` when it had not left, and now never will. With `execFailed`
 * nobody knows: the page is gone, or stands still.
 */
export function recall(call: OneTimeCall): Promise<PortalResult> {
  return ask(call, { op: 'recall' });
}

async function ask({ id, tabId, documentId }: OneTimeCall, request: PageCall): Promise<PortalResult> {
  return (await runInPage({ tabId, documentIds: [documentId] }, { ...request, once: id })).answer;
}
