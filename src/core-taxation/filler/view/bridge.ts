/*
 * Lets page scripts run the filler by message or by custom event. Both ways lead to
 * handleBridgeRequest, which checks the labels, has answerTo pick the work by the action's name,
 * and wraps the result or the failure in one response. The caller finds its answer by requestId,
 * since requests run side by side and may finish out of order. sendBridgeCommand posts a request
 * and returns it without waiting for that answer.
 */
import { type Fields, fieldsOf, isFields, listOf } from '../../../shared/records';
import { asText, failureText } from '../../../shared/text';
import { assertSafeAction } from '../safe-action';
import { discoverIds } from './discover';
import { errorCountHidden, errorCountOf } from './error-count';
import type { Form10PageContext, PageWindow } from './page';
import { runForm } from './run';
import { saveDraft } from './save-draft';
import type { ObservedWindow } from './save-observer';
import { checkSilentDrops } from './table-check';

/** Through these, scripts of the portal's page may ask the filler. */
export const BRIDGE_CHANNEL = 'QUOR_VALEN_SAP_BRIDGE';
export const BRIDGE_REQUEST_EVENT = 'QuorvalenSap:request';
export const BRIDGE_RESPONSE_EVENT = 'QuorvalenSap:response';

export interface SapBridgeRequest {
  channel: typeof BRIDGE_CHANNEL;
  direction: 'request';
  requestId: string;
  action: string;
  payload: unknown;
}

export interface SapBridgeResponse {
  channel: typeof BRIDGE_CHANNEL;
  direction: 'response';
  requestId: unknown;
  action: string;
  ok: boolean;
  /**
   * Typed as the literal false, so no response can be built that reports a submission.
   */
  submitted: false;
  result?: unknown;
  error?: string;
}

/** Answers once the work is done; a failure is an answer, too. */
export async function handleBridgeRequest(request: unknown, window?: PageWindow): Promise<SapBridgeResponse> {
  const { action: asked, payload, requestId } = fieldsOf(request);
  const action = asText(asked);
  const given = fieldsOf(payload);
  const known = {
    channel: BRIDGE_CHANNEL as typeof BRIDGE_CHANNEL,
    direction: 'response' as const,
    requestId,
    action,
    submitted: false as const,
  };
  try {
    // All three labels are checked before any work starts; a forbidden one ends in the catch below
    // as an answer with ok false.
    for (const label of [action, given.actionLabel, fieldsOf(given.opts).actionLabel])
      assertSafeAction(label);
    const page = { window, document: window?.document };
    // The await must stay inside the try: without it a rejected run would escape the catch and the
    // caller would get no answer.
    return { ...known, ok: true, result: await answerTo(action, given, page) };
  } catch (failure) {
    return { ...known, ok: false, error: failureText(failure) };
  }
}

function answerTo(action: string, payload: Fields, page: Form10PageContext): unknown {
  // A ctx with callbacks can arrive only by custom event, because postMessage can't clone
  // functions.
  const context = isFields(payload.ctx) ? (payload.ctx as Form10PageContext) : page;
  const rows = listOf(payload.rows);
  switch (action) {
    case 'discoverIds':
      // Options in the payload override the page's own window and document.
      return discoverIds({ ...page, ...payload });
    case 'runSalesForm':
      return runForm('sales', context, rows, fieldsOf(payload.opts));
    case 'runPurchasesForm':
      return runForm('purchases', context, rows, fieldsOf(payload.opts));
    case 'saveDraft':
      return saveDraft((payload.transport as Form10PageContext | undefined) ?? page, payload.body);
    case 'checkSilentDrops':
      return checkSilentDrops(listOf(payload.expectedRows), listOf(payload.readBackRows));
    // Only reads. errorsHidden is also true where no error counter is found, and lastDraftSave is
    // null until a save has been recorded.
    case 'getStatus':
      return {
        installed: true,
        errorsHidden: errorCountHidden(errorCountOf(page)),
        lastDraftSave: (page.window as ObservedWindow | undefined)?.__quorvaLastFormBundleSave ?? null,
      };
    default:
      throw new Error(`UNKNOWN_BRIDGE_ACTION: ${action}`);
  }
}

export function sendBridgeCommand(
  window: PageWindow,
  action: string,
  payload: unknown = {},
): SapBridgeRequest {
  // Here a forbidden action throws at the caller, before anything is posted.
  assertSafeAction(action);
  const requestId = `req_${Date.now()}_${Math.random().toString(36).slice(2, 8)}`;
  const request = { channel: BRIDGE_CHANNEL, direction: 'request', requestId, action, payload } as const;
  window.postMessage(request, originOf(window));
  return request;
}

/** Listens once a page, however often the script is loaded. */
export function installBridge(given: PageWindow): void {
  const window = given as PageWindow & { __quorvaSapBridgeInstalled?: boolean };
  if (window.__quorvaSapBridgeInstalled) return;
  // A second pair of listeners would run each request twice.
  window.__quorvaSapBridgeInstalled = true;
  window.addEventListener('message', async ({ source, data }) => {
    const { channel, direction } = fieldsOf(data);
    // The window also hears its own responses on this channel; without the test of direction it
    // would answer them in an endless loop.
    if (source !== window || channel !== BRIDGE_CHANNEL || direction !== 'request') return;
    window.postMessage(await handleBridgeRequest(data, window), originOf(window));
  });
  window.addEventListener(BRIDGE_REQUEST_EVENT, async (event) => {
    const { detail } = event as CustomEvent;
    // An event without an action gets no response at all, unlike a message, which is answered with
    // an error.
    if (!fieldsOf(detail).action) return;
    const response = await handleBridgeRequest(detail, window);
    window.dispatchEvent(new window.CustomEvent(BRIDGE_RESPONSE_EVENT, { detail: response }));
  });
}

function originOf({ location }: PageWindow): string {
  // A page with an opaque origin reports the text 'null', which postMessage doesn't accept as a
  // target.
  return location.origin === 'null' ? '*' : location.origin;
}
