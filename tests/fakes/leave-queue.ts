import type { LocalQueueAdapter } from '../../src/localfirst/queue/adapter';

/** Declares what waits, and enough others with it for all that came before them to leave the queue. */
export async function leaveQueue(queue: LocalQueueAdapter): Promise<void> {
  const numbers = Array.from({ length: 151 }, (_, index) => `later-${index}`);
  await queue.putAll(numbers.map((id) => ({ id, internal_id: id })));
  await queue.updateAll((item) => (item.status === 'review' ? { ...item, status: 'valid' } : null));
}
