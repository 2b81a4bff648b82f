/*
 * Adds the sample's messages to the shared Messages interface by declaration merging, so it holds
 * types and no running code.
 */
import type { SampleController, SampleItem, SampleSummary } from './sample-engine';

/**
 * Takes the reply from the controller's own method, unwrapped from a promise if there is one, so a
 * changed result reaches the message type by itself.
 */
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
