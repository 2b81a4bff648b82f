import { randomHex } from '../../shared/bytes';
import type { OneTimeCall } from '../../submissions/records';
import type { PortalResult } from './answers';
import type { PageCall } from './page-call';
import { runInPage } from './portal-call';

/** Null when the tab has no page that could send it. */
export async function oneTimeCall(tabId: number): Promise<OneTimeCall | null> {
  const { documentId } = await runInPage({ tabId }, { op: 'session' });
  return documentId ? { id: randomHex(8), tabId, documentId } : null;
}

export function sendOnce(call: OneTimeCall, request: Omit<PageCall, 'op' | 'once'>): Promise<PortalResult> {
  return ask(call, { ...request, op: 'fetch' });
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
