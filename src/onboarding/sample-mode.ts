/*
 * Answers the sample's messages from one controller over an in-memory map, which all the handlers
 * share.
 */
import { ownPageMessages } from '../core/message-table';
import { bind } from './sample-engine';

/** The sample's documents live as long as this worker. */
const sample = bind({ store: new Map() });

/**
 * Actions pass on the controller's answer, refusals included. Reads are wrapped in ok: true, so an
 * unknown id gives a null item, not a failure.
 */
export const sampleMessages = ownPageMessages({
  'sample-mode-list': () => ({ ok: true, items: sample.list(), companyName: sample.companyName }),
  'sample-mode-get': ({ id }) => ({ ok: true, item: sample.get(id) }),
  'sample-mode-approve': ({ id }) => sample.approve(id),
  'sample-mode-pin': ({ id, pin }) => sample.pin(id, pin),
  'sample-mode-assign-code': ({ id, code }) => sample.assignItemCode(id, code),
  'sample-mode-summary': () => ({ ok: true, summary: sample.summary() }),
  'sample-mode-reset': () => sample.reset(),
});
