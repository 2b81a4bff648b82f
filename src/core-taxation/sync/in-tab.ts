import { callInTab } from '../../shared/in-tab';
import type { Batch, BatchOptions } from '../reader/collect-batch';
import type { Collected, LiveOptions } from '../reader/collect-live';
import type { DocumentRequest, PortalDocument } from '../reader/single-document';

/** What the worker calls of the reader inside the portal's own page. */
interface Calls {
  collectLiveFromSapTab: { given: LiveOptions; answer: Collected };
  collectHistoricalBatch: { given: BatchOptions; answer: Batch };
  fetchSingleFormDetail: { given: DocumentRequest; answer: PortalDocument };
}

/** Calls the reader there. Rejects with the text of what stopped it. */
export async function callReader<Name extends keyof Calls>(
  tabId: number,
  name: Name,
  given: Calls[Name]['given'],
): Promise<Calls[Name]['answer']> {
  const answer = await callInTab({ tabId }, callByName, [name, given], { world: 'MAIN' });
  if (!answer.ok) throw new Error(answer.detail);
  if ('thrown' in answer.result) throw new Error(answer.result.thrown);
  return answer.result.answer as Calls[Name]['answer'];
}

/** Travels into the page as text. A failure travels back as data: the browser would swallow it. */
async function callByName(name: string, given: object): Promise<{ answer: unknown } | { thrown: string }> {
  const { QuorvalenSapSync: reader } = globalThis as unknown as {
    QuorvalenSapSync?: Record<string, (options: object) => Promise<unknown>>;
  };
  try {
    const call = reader?.[name];
    return call ? { answer: await call(given) } : { thrown: 'SAP_SYNC_NOT_LOADED' };
  } catch (failure) {
    return { thrown: failure instanceof Error ? failure.message : String(failure) };
  }
}

/** Brings the reader into the page. */
export async function loadReader(tabId: number): Promise<void> {
  const files = ['sap-sync.js'];
  const loaded = await callInTab({ tabId }, () => true, [], { world: 'MAIN', files });
  if (!loaded.ok) throw new Error(loaded.detail);
}

/** The reader asks for this mark before each of its requests. */
export async function markPaused(tabId: number, paused: boolean): Promise<void> {
  const mark = (isPaused: boolean) => {
    (globalThis as { __quorvaSapSyncCancel?: boolean }).__quorvaSapSyncCancel = isPaused;
    return true;
  };
  await callInTab({ tabId }, mark, [paused], { world: 'MAIN' });
}
