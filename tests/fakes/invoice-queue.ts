/*
 * Replaces the global `fetch` with one that answers from a new `InvoiceQueue`, and returns that
 * queue so a test can work on the same state.
 */
import { vi } from 'vitest';
import { InvoiceQueue } from '../world/account-server/invoice-queue';

/** Plays the account server's invoice queue to `fetch`, for unit tests. */
export function fakeInvoiceQueue(): InvoiceQueue {
  const queue = new InvoiceQueue();
  vi.stubGlobal('fetch', async (address: string, { method = 'GET', body }: RequestInit) => {
    const query = Object.fromEntries(new URL(address).searchParams);
    // A missing or empty body becomes null, as parsing it would throw.
    const answer = await queue.answer({ method, query, json: body ? JSON.parse(String(body)) : null });
    return new Response(JSON.stringify(answer.body), { status: answer.status ?? 200 });
  });
  return queue;
}
