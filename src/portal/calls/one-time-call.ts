import { randomHex } from '../../shared/bytes';
import type { PortalResult } from './answers';
import type { PageCall } from './page-call';
import { runInPage } from './portal-call';

/**
 * A call that leaves its page once at the most. The page itself remembers it, so that a worker that was
 * ended around the call can still learn its answer, or that it never left. Stored before it is sent.
 */
export interface OneTimeCall {
  id: string;
  tabId: number;
  /** The very page: the tab's next one, even at the same address, remembers nothing. */
  documentId: string;
}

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
