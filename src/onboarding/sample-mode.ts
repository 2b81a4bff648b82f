import { ownPageMessages } from '../core/message-table';
import type { Delegate } from '../core/neighbours';
import { bind, type SampleController, type SampleItem, type SampleSummary } from './sample-engine';

type Answer<K extends 'approve' | 'pin' | 'assignItemCode' | 'reset'> = Awaited<
  ReturnType<SampleController[K]>
>;

declare module '../shared/messages' {
  interface Messages {
    'sample-mode-list': { reply: { ok: true; items: SampleItem[]; companyName: string } };
    'sample-mode-get': { request: { id: string }; reply: { ok: true; item: SampleItem | null } };
    'sample-mode-approve': { request: { id: string }; reply: Answer<'approve'> };
    'sample-mode-pin': { request: { id: string; pin: string }; reply: Answer<'pin'> };
    'sample-mode-assign-code': {
      request: { id: string; code: string };
      reply: Answer<'assignItemCode'>;
    };
    'sample-mode-summary': { reply: { ok: true; summary: SampleSummary } };
    'sample-mode-reset': { reply: Answer<'reset'> };
  }
}

/** The sample's documents live as long as this worker. */
const sample = bind({ store: new Map() });

export const sampleModeHandleMessage: Delegate = ownPageMessages({
  'sample-mode-list': () => ({ ok: true, items: sample.list(), companyName: sample.companyName }),
  'sample-mode-get': ({ id }) => ({ ok: true, item: sample.get(id) }),
  'sample-mode-approve': ({ id }) => sample.approve(id),
  'sample-mode-pin': ({ id, pin }) => sample.pin(id, pin),
  'sample-mode-assign-code': ({ id, code }) => sample.assignItemCode(id, code),
  'sample-mode-summary': () => ({ ok: true, summary: sample.summary() }),
  'sample-mode-reset': () => sample.reset(),
});
