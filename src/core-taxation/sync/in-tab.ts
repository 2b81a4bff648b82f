import { callInTab } from '../../shared/in-tab';
import type { DraftEntered, DraftOrder, Form10DraftSave, SaveOrder } from '../filler/outcome';
import type { Batch, BatchOptions } from '../reader/collect-batch';
import type { Collected, LiveOptions } from '../reader/collect-live';
import type { DocumentRequest, PortalDocument } from '../reader/single-document';

/** What the worker calls of the reader inside the portal's own page. */
interface ReaderCalls {
  collectLiveFromSapTab: { given: LiveOptions; answer: Collected };
  collectHistoricalBatch: { given: BatchOptions; answer: Batch };
  fetchSingleFormDetail: { given: DocumentRequest; answer: PortalDocument };
}

/** And of the filler of the VAT return. */
interface FillerCalls {
  enterDraft: { given: DraftOrder; answer: DraftEntered };
  saveChecked: { given: SaveOrder; answer: Form10DraftSave };
}

interface Script {
  file: string;
  namespace: string;
  /** Said where the page has lost the script. */
  missing: string;
}
const READER: Script = { file: 'sap-sync.js', namespace: 'QuorvalenSapSync', missing: 'SAP_SYNC_NOT_LOADED' };
const FILLER: Script = { file: 'sap-runner.js', namespace: 'QuorvalenSap', missing: 'SAP_RUNNER_NOT_LOADED' };

/** Calls the reader there. Rejects with the text of what stopped it. */
export function callReader<Name extends keyof ReaderCalls>(
  tabId: number,
  name: Name,
  given: ReaderCalls[Name]['given'],
): Promise<ReaderCalls[Name]['answer']> {
  return call(tabId, READER, name, given) as Promise<ReaderCalls[Name]['answer']>;
}

/** Calls the filler there. Rejects likewise. */
export function callFiller<Name extends keyof FillerCalls>(
  tabId: number,
  name: Name,
  given: FillerCalls[Name]['given'],
): Promise<FillerCalls[Name]['answer']> {
  return call(tabId, FILLER, name, given) as Promise<FillerCalls[Name]['answer']>;
}

async function call(tabId: number, script: Script, name: string, given: object): Promise<unknown> {
  const answer = await callInTab({ tabId }, callByName, [script, name, given], { world: 'MAIN' });
  if (!answer.ok) throw new Error(answer.detail);
  if ('thrown' in answer.result) throw new Error(answer.result.thrown);
  return answer.result.answer;
}

/** Travels into the page as text. A failure travels back as data: the browser would swallow it. */
async function callByName(
  { namespace, missing }: Script,
  name: string,
  given: object,
): Promise<{ answer: unknown } | { thrown: string }> {
  const scripts = globalThis as unknown as Record<
    string,
    Record<string, (options: object) => Promise<unknown>> | undefined
  >;
  try {
    const call = scripts[namespace]?.[name];
    return call ? { answer: await call(given) } : { thrown: missing };
  } catch (failure) {
    return { thrown: failure instanceof Error ? failure.message : String(failure) };
  }
}

/** Brings the reader into the page. */
export function loadReader(tabId: number): Promise<void> {
  return load(tabId, READER);
}

export function loadFiller(tabId: number): Promise<void> {
  return load(tabId, FILLER);
}

async function load(tabId: number, { file }: Script): Promise<void> {
  const loaded = await callInTab({ tabId }, () => true, [], { world: 'MAIN', files: [file] });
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
